// Files and what other views offer, on their way into the message box.
import { errText } from "../../../bridge/errors";
import { isImagePath } from "../../../shared/mentions";
import { baseName } from "../../../shared/paths";
import {
  CONTEXT_ASK,
  CONTEXT_CHANGED,
  CONTEXT_EVENT,
  CONTEXT_REMOVE,
  type ContextChip,
  type HeldChips,
} from "../../ui/context";
import { placeFor, savePicture } from "../../ui/handOver";
import * as keyboard from "../../ui/keyboard";
import type { Attachment, Box } from "./box";

/** Cells of a spreadsheet bring a picture of themselves along, copied files their names, a page's picture its address. */
export function namesOnly(text: string, files: readonly Pick<File, "name">[], html: string): boolean {
  if (/<img\s/i.test(html) && /^\s*https?:\S+\s*$/i.test(text)) return true;
  const names = files.flatMap(({ name }) => [name, encodeURI(name).replace(/[#?]/g, encodeURIComponent)]);
  return text.split("\n").every((line) => !line.trim() || names.some((name) => line.trim().endsWith(name)));
}

/** Attaches files one after another; each that fails says why, and the next is tried. */
export function attachFiles(...all: Parameters<typeof attachEach>): void {
  const [, box] = all;
  box.awaits(attachEach(...all));
}

async function attachEach(
  agentId: string,
  box: Box,
  files: Iterable<File>,
  onError: (sentence: string) => void,
  context?: Attachment["context"],
): Promise<void> {
  const failed: string[] = [];
  for (const file of [...files]) {
    try {
      const path = await placeFor(agentId, file);
      // Some kinds of pictures can't be drawn here.
      const isShown = isImagePath(path) || file.type === "image/svg+xml";
      const preview = isShown ? URL.createObjectURL(file) : undefined;
      box.attach({ name: file.name || baseName(path), path, preview, context });
    } catch (error) {
      failed.push(errText(error));
    }
  }
  if (failed.length) onError(failed.join(" "));
  keyboard.offer(agentId);
}

/** Puts the picture as it was drawn on in the attachment's place. */
export function replacePicture(...all: Parameters<typeof saveInstead>): Promise<void> {
  const [, box] = all;
  const saved = saveInstead(...all);
  box.awaits(saved.catch(() => {}));
  return saved;
}

async function saveInstead(agentId: string, box: Box, id: string, png: Blob): Promise<void> {
  const before = box.state.getState().attachments.find((one) => one.id === id);
  if (!before) throw new Error("This picture is no longer in the message.");
  const name = `${before.name.replace(/\.[^.]*$/, "") || "picture"}.png`;
  const path = await savePicture(agentId, new File([png], name, png), before.path);
  box.change(id, { name, path, preview: URL.createObjectURL(png) });
}

function take(chip: ContextChip, box: Box, onError: (sentence: string) => void): void {
  const { agentId, text, label = "an element", source, jump, view, file } = chip;
  const context = { text, label, source, jump, view };
  if (file) {
    attachFiles(agentId, box, [file], onError, context);
    return;
  }
  if (!box.state.getState().attachments.some((one) => one.context?.text === text)) {
    box.attach({ name: label, path: "", context });
  }
  keyboard.open(agentId);
}

/** Takes the chips that are offered to the agent, and tells everyone which ones wait in its box. */
export function serveChips(agentId: string, box: Box, onError: (sentence: string) => void): () => void {
  const tell = () => {
    const chips = box.state
      .getState()
      .attachments.flatMap(({ id, name, context }) =>
        context ? { id, label: name, source: context.source ?? "Preview", jump: context.jump } : [],
      );
    window.dispatchEvent(new CustomEvent<HeldChips>(CONTEXT_CHANGED, { detail: { agentId, chips } }));
  };
  const heard: Record<string, (detail: ContextChip & { id: string }) => void> = {
    [CONTEXT_EVENT](chip) {
      if (chip.handled) return;
      chip.handled = true;
      take(chip, box, onError);
    },
    [CONTEXT_REMOVE]: ({ id }) => box.detach(id),
    [CONTEXT_ASK]: tell,
  };
  const listener = (event: Event) => {
    const { detail } = event as CustomEvent<ContextChip & { id: string }>;
    if (detail.agentId === agentId) heard[event.type]!(detail);
  };
  for (const name in heard) window.addEventListener(name, listener);
  const stop = box.state.subscribe((now, before) => now.attachments !== before.attachments && tell());
  tell();
  return () => {
    stop();
    for (const name in heard) window.removeEventListener(name, listener);
  };
}
