// Files on their way from the person's hands to an agent's program, which reads what a message mentions by its path.
import { canMention, MOST_BYTES } from "../../shared/mentions";
import { pasteInto } from "./pasteInto";
import { mentionText } from "./paths";
import { qm } from "./qm";
import { toast } from "./toasts";

/** The kinds that go to the model as pictures. */
const PICTURES = /^image\/(png|jpeg|gif|webp)$/;
/** By other names it takes them for text. */
const PICTURE_NAMES = /(^[^.]*|\.(png|jpe?g|gif|webp))$/i;

/** The program makes larger ones as small as this. */
const LONGEST = 2000;
const [FINE, PLAIN] = [0.9, 0.75];

async function drawSmaller(picture: ImageBitmap, name: string): Promise<File> {
  const whole = Math.max(picture.width, picture.height);
  let [edge, quality] = [Math.min(whole, LONGEST), FINE];
  for (;;) {
    const scale = edge / whole;
    const canvas = new OffscreenCanvas(Math.ceil(picture.width * scale), Math.ceil(picture.height * scale));
    const brush = canvas.getContext("2d")!;
    brush.imageSmoothingQuality = "high";
    brush.drawImage(picture, 0, 0, canvas.width, canvas.height);
    const drawn = await canvas.convertToBlob({ type: "image/webp", quality });
    if (drawn.size <= MOST_BYTES) return new File([drawn], `${name.replace(/\.[^.]*$/, "")}.webp`, drawn);
    // Drawn plainly it takes half the room; what is still too much has to come off its size.
    const room = quality === FINE ? drawn.size / 2 : drawn.size;
    edge *= Math.min(1, Math.sqrt(MOST_BYTES / room) * 0.95);
    quality = PLAIN;
  }
}

/** The file as the program takes it: it reads neither large pictures nor all kinds, and one that is none spoils the message. */
async function asTaken(file: File): Promise<File> {
  if (!file.type.startsWith("image/") || file.type === "image/svg+xml") return file;
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture && file.size && !PICTURES.test(file.type)) return file;
  if (!picture) throw new Error(`${file.name} ${file.size ? "can't be read" : "is empty"}, so it can't be sent.`);
  const taken = file.size <= MOST_BYTES && PICTURES.test(file.type) && PICTURE_NAMES.test(file.name);
  try {
    return taken ? file : await drawSmaller(picture, file.name);
  } finally {
    picture.close();
  }
}

const save = async (agentId: string, file: File, instead?: string, of?: string) =>
  qm.saveAttachment(agentId, file.name, await file.arrayBuffer(), file.type, instead, of);

/** Saves what the program takes of a file. Of a picture that lies nowhere else the whole one is kept beside it. */
async function saveTaken(agentId: string, file: File, taken: File, path = "", instead?: string): Promise<string> {
  const whole = path || (taken === file ? "" : await save(agentId, file).catch(() => ""));
  return save(agentId, taken, instead, whole);
}

/** Saves a picture in the place of an earlier one, of which the agent then hears nothing more. */
export const savePicture = async (agentId: string, picture: File, instead: string) =>
  saveTaken(agentId, picture, await asTaken(picture), "", instead);

/** Where the program finds the file: in its own place, or as a copy that can be mentioned and read. */
export async function placeFor(agentId: string, file: File): Promise<string> {
  const taken = await asTaken(file);
  const path = await qm.pathOf(file);
  if (path && taken === file && canMention(path)) return path;
  const copy = saveTaken(agentId, file, taken, path);
  // Of a kind that isn't copied, the agent still reads where it is.
  const isReadThere = path && !path.includes('"') && !PICTURES.test(taken.type);
  return isReadThere ? copy.catch(() => path) : copy;
}

/** Mentions files in the agent's terminal, where the person finishes the line. */
export async function mentionInTerminal(agentId: string, files: readonly File[]): Promise<void> {
  const paths: string[] = [];
  // One after another: unpacked, each picture takes many times the room of its file.
  for (const file of files) {
    await placeFor(agentId, file).then((path) => paths.push(path), toast);
  }
  const text = mentionText(paths);
  if (text) pasteInto(agentId, text);
}
