import type { Session } from "./protocol";
import type { Bounds, ContextMenu, EditCommand, PageView } from "./types";

const PICTURE_MS = 10_000;

/** PNG of a page. A minimized window may draw nothing for ever, so the wait has an end. */
export async function capture(session: Session, clip?: Bounds): Promise<Uint8Array> {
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

/** A PNG tells its width right after its signature. */
export const widthOf = (png: Uint8Array): number => Buffer.from(png.buffer, png.byteOffset).readUInt32BE(16);

export const dataUrlOf = (png: Uint8Array): string => `data:image/png;base64,${Buffer.from(png).toString("base64")}`;

export interface Menus extends Pick<PageView, "edit" | "copyImageAt"> {
  /** A right click happened in one of the page's frames. */
  opened(session: Session, at: ContextMenu): void;
}

/** What the entries of a right-click menu do, in the frame where the click was. */
export function createMenus(page: () => Session, copyPicture: (dataUrl: string) => Promise<unknown>): Menus {
  let last: { session: Session; at: ContextMenu } | undefined;

  /** The picture as the frame has it: a page's script could not read one from another site. */
  async function picture(session: Session, url: string): Promise<string> {
    if (url.startsWith("data:")) return url;
    const { frameTree } = await session.send("Page.getFrameTree");
    const { content, base64Encoded } = await session.send("Page.getResourceContent", {
      frameId: frameTree.frame.id,
      url,
    });
    if (base64Encoded) return `data:image/png;base64,${content}`;
    return `data:image/svg+xml;base64,${Buffer.from(content).toString("base64")}`;
  }

  return {
    opened(session, at) {
      last = { session, at };
    },
    async edit(command: EditCommand) {
      // A key press that carries the command and no key.
      await (last?.session ?? page()).send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
    },
    async copyImageAt(x, y) {
      if (last?.at.x !== x || last.at.y !== y || !last.at.image) throw new Error("There is no picture at that place.");
      await copyPicture(await picture(last.session, last.at.image));
    },
  };
}
