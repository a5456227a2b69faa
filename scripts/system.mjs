// Runs before `npm start`: the shell of Windows doesn't know the word with which that begins.
if (process.platform === "win32") {
  console.error("Quillmoor doesn't run on Windows itself: start it in WSL 2, where it should run as on Linux.");
  process.exit(1);
}
