import type { Session } from "./protocol";
import type { EditCommand } from "./types";

const PICTURE_MS = 10_000;

/** PNG of a page. A minimized window may draw nothing for ever, so the wait has an end. */
export async function capture(session: Session, clip?: { x: number; y: number; width: number; height: number }) {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error("The window shows nothing that could be pictured.")), PICTURE_MS);
  });
  const shot = session.send("Page.captureScreenshot", {
    format: "png",
    ...(clip ? { clip: { ...clip, scale: 1 } } : {}),
  });
  try {
    return new Uint8Array(Buffer.from((await Promise.race([shot, late])).data, "base64"));
  } finally {
    clearTimeout(timer);
  }
}

/** Does a command of the edit menu, as a key press that carries the command and no key. */
export async function edit(session: Session, command: EditCommand): Promise<void> {
  await session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
}
