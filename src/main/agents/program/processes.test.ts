/*
 * Checks how an agent's commands are found and stopped, and who holds a connection. Most tests
 * pass in a made-up process list or tool output, so that each rule has its own row; two of them
 * ask the real system, about a shell started here and a connection of this process to itself.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { connect, createServer } from "node:net";
import { expect, test } from "vitest";
import { fromAgentProgram, peerPids } from "./peers";
import { createProcesses, descendants } from "./processes";

const PS = `
    1     0 2-00:00:10 /sbin/init
  100     1      10:00 claude --resume
  200   100      05:07 /bin/zsh -c npm run dev
  201   200      05:06 node server.js  --port 3000
  202   201      00:02 node young
  203   202      00:04 node grandchild
  300   100      09:00 node mcp-server.js
  301   300      09:00 bash -c of the tool server
  400   100      00:05 bash -c wait
  500   100    1:02:03 sh -c read line
  600     1      10:00 bash other
garbage
`;

// 200 gives way to 201, the command it runs. 202 is left out at 2 seconds, under the limit of 3,
// but its child 203 stays. 300 was started without a shell, which drops 301 too. 400 and 500 are
// shells with no settled child, so they stand for themselves.
test("lists the commands that run through a shell, not the shells nor the program's own helpers", () => {
  expect(descendants(PS, 100)).toEqual([
    { pid: 201, command: "node server.js  --port 3000", age: 306 },
    { pid: 203, command: "node grandchild", age: 4 },
    { pid: 400, command: "bash -c wait", age: 5 },
    { pid: 500, command: "sh -c read line", age: 3723 },
  ]);
  // Two days are 172,800 seconds, and 10 more.
  expect(descendants("7 5 2-00:00:10 sh", 5)[0]!.age).toBe(172_810);
});

test("only a command of the agent is ever stopped", async () => {
  let looks = 0;
  const killed: number[] = [];
  const processes = createProcesses(
    async () => {
      looks++;
      return PS;
    },
    (pid) => void killed.push(pid),
  );
  // Two calls at once and one right after share a single look at the system.
  await Promise.all([processes.list(100), processes.list(100)]);
  await processes.list(100);
  expect(looks).toBe(1);
  // In turn: under another parent, started without a shell, a shell that its command stands for,
  // the program itself, and no process at all.
  for (const pid of [600, 300, 200, 100, 999]) expect(await processes.stop(100, pid)).toBe(false);
  expect(await processes.stop(100, 201)).toBe(true);
  expect(killed).toEqual([201]);
  // A stop drops the shared list, which would still show the ended command for up to two seconds;
  // the next call has to look again.
  looks = 0;
  await processes.list(100);
  expect(looks).toBe(1);
});

test("finds and ends a real command", { timeout: 30_000 }, async () => {
  // Two commands, or the shell would put the only one in its own place.
  const shell = spawn("bash", ["-c", "sleep 60; true"]);
  // Listened for before the stop, or the exit could pass unheard.
  const ended = once(shell, "exit");
  const processes = createProcesses();
  const list = () => processes.list(process.pid);
  // Young ones aren't listed, and the shell may be older than what it starts.
  await expect
    .poll(async () => (await list()).map(({ command }) => command), { timeout: 25_000 })
    .toEqual(["sleep 60"]);
  // Tests before this one may have left some of their own.
  const { pid } = (await list()).find(({ command }) => command === "sleep 60")!;
  expect(await processes.stop(process.pid, pid)).toBe(true);
  await ended;
});

test("tells who holds a connection, with either tool", async () => {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const client = connect((server.address() as { port: number }).port, "127.0.0.1");
  await once(client, "connect");
  const port = client.localPort!;
  // Both ends belong to this process, and its pid is given once.
  expect(await peerPids(port)).toEqual([process.pid]);
  client.destroy();
  server.close();

  const SS = `Recv-Q Send-Q Local Address:Port  Peer Address:Port Process
0      0      127.0.0.1:4000      127.0.0.1:51000  users:(("app",pid=7,fd=20))
0      0      127.0.0.1:51000     127.0.0.1:4000   users:(("claude",pid=8,fd=21),("node",pid=9,fd=3))
0      0      127.0.0.1:151000    127.0.0.1:4000   users:(("other",pid=10,fd=21))`;
  const onlySs = async (program: string) => {
    // A failing first tool counts as an empty answer, so the second one is asked.
    if (program === "lsof") throw new Error("missing");
    return SS;
  };
  // The port counts at either end, which brings in 7 from the row where it is the peer's. 151000
  // ends in the same digits but not in ":51000", so 10 stays out.
  expect(await peerPids(51000, onlySs)).toEqual([7, 8, 9]);
  expect(await peerPids(52000, onlySs)).toBeNull();
});

test("a call counts as the program's only when nobody else is on the line", () => {
  expect(fromAgentProgram([7, 8], 8, 7)).toBe(true);
  // The app's own pid, 7, is set aside first; what is left must be there and be 8 alone.
  for (const pids of [null, [], [7], [7, 8, 9], [9]]) expect(fromAgentProgram(pids, 8, 7)).toBe(false);
  expect(fromAgentProgram([8], undefined, 7)).toBe(false);
});
