import type { Clipboard } from "./types";
import { dataUrlOf } from "./view";
import type { OwnWindow } from "./window";

/** The system's clipboard is reached through a page, and only through the one that has the focus. */
export function createClipboard(windows: () => OwnWindow[]): Clipboard {
  const page = () => {
    const open = windows().filter((own) => own.target);
    const own = open.find(({ window }) => window.isFocused()) ?? open[0];
    if (!own) throw new Error("The clipboard needs an open window.");
    return own;
  };
  return {
    readText: async () => String(await page().tool("readText")),
    writeText: async (text) => void (await page().tool("writeText", text)),
    writeImage: async (png) => void (await page().tool("writeImage", dataUrlOf(png))),
  };
}
