/*
 * Shows the page's own questions, a folder chooser and a pop-up menu, without a main process. A
 * small line object collects the handlers that the page registers by channel, and the scene's
 * question is then put to the matching one.
 */
import { useEffect } from "react";
import { Asks } from "../../../src/renderer/ui/Asks";
import type { FolderView, PageAsks } from "../../../src/shared/asks";
import type { Scene } from "../stage";

/** Asks the page once, as the main process would. */
function Asked<C extends keyof PageAsks>({ channel, args }: { channel: C; args: Parameters<PageAsks[C]> }) {
  const answers = new Map<string, (...args: never[]) => unknown>();
  // Keeps the latest handler of a name. The function it returns does nothing, so handlers stay
  // when the page lets go of them.
  const line = {
    answer(name: string, answer: (...args: never[]) => unknown) {
      answers.set(name, answer);
      return () => {};
    },
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once
  useEffect(() => void answers.get(channel)?.(...(args as unknown as never[])), []);
  return <Asks line={line} />;
}

const names = ["api-gateway", "billing", "design-system", "docs", "infrastructure", "mobile", "quillmoor", "website"];
/**
 * Indexes 2 and 5, "design-system" and "mobile", are no git folders, so both kinds appear.
 */
const folders = names.map((name, i) => ({ name, path: `/home/kim/work/${name}`, git: i % 3 !== 2 }));
const view: FolderView = {
  path: "/home/kim/work",
  above: "/home/kim",
  folders,
  places: [{ name: "Home", path: "/home/kim" }, ...folders.slice(4, 7)],
};

export const scenes: Record<string, Scene> = {
  folder: { view: () => <Asked channel="choose-folder" args={[view]} /> },
  "folder-trouble": {
    // Keeps the path and the places of the usual view and replaces its folders with none.
    view: () => (
      <Asked channel="choose-folder" args={[{ ...view, folders: [], trouble: "You may not look into that folder." }]} />
    ),
  },
  menu: {
    view: () => (
      <Asked
        channel="pop-up-menu"
        args={[["Copy Link", "Copy Image", null, "Cut", "Copy", { off: "Paste" }], { x: 200, y: 120 }]}
      />
    ),
  },
};
