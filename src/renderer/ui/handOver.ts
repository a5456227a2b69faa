// Files on their way from the person's hands to an agent's program, which reads what a message mentions by its path.
import { pasteInto } from "./pasteInto";
import { mentionText } from "./paths";
import { qm } from "./qm";
import { toast } from "./toasts";

/** No mention can hold these; behind a "#" in a file's name the program looks for a line. */
const NO_MENTION = /["\0-\x1f\x7f]|#[^/\\]*$/;

/** The kinds that go to the model as pictures. It refuses a whole message for one that is none. */
const PICTURES = /^image\/(png|jpeg|gif|webp)$/;

async function checkPicture(file: File): Promise<void> {
  if (!PICTURES.test(file.type)) return;
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) throw new Error(`${file.name} ${file.size ? "can't be read" : "is empty"}, so it can't be sent.`);
  picture.close();
}

/** Where the program finds the file: in its own place, or as a copy with a name that can be mentioned. */
export async function placeFor(agentId: string, file: File): Promise<string> {
  await checkPicture(file);
  const path = await qm.pathOf(file);
  if (path && !NO_MENTION.test(path)) return path;
  const copy = async () => qm.saveAttachment(agentId, file.name, await file.arrayBuffer(), file.type);
  // Of a kind that isn't copied, the agent still reads where it is.
  return path && !path.includes('"') ? copy().catch(() => path) : copy();
}

/** Mentions files in the agent's terminal, where the person finishes the line. */
export async function mentionInTerminal(agentId: string, files: readonly File[]): Promise<void> {
  const place = (file: File) =>
    placeFor(agentId, file).catch((error) => {
      toast(error);
      return "";
    });
  const text = mentionText(await Promise.all(files.map(place)));
  if (text) pasteInto(agentId, text);
}
