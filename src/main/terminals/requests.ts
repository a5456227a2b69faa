import type { Asker, Handlers } from "../../bridge/table";
import type { Clipboard } from "../../desktop";
import { type AskablePage, type MenuItem, popUpMenu } from "../app/pageMenus";
import type { Terminals } from "./terminals";

interface TerminalRequestDeps {
  terminals: Terminals;
  clipboard: Pick<Clipboard, "readText" | "writeText">;
  pageOf(asker: Asker): AskablePage | undefined;
}

/** The person's own terminals; keys, sizes and kept output go the way of the agents' terminals. */
export function terminalsRequests({ terminals, clipboard, pageOf }: TerminalRequestDeps): Handlers {
  return {
    "shell:open": (_, folder) => terminals.open(folder),
    "shell:close": (_, id) => terminals.close(id),
    "shell:list": () => terminals.list(),
    "shell:processes": () => terminals.processes(),
    // The menu of any terminal view; gives what is to be pasted there.
    "terminal:menu": async (asker, selected) => {
      const held = await clipboard.readText().catch(() => "");
      const page = pageOf(asker);
      const chosen: { text: string | null } = { text: null };
      const paste = () => {
        chosen.text = held;
      };
      const items: MenuItem[] = [{ label: "Paste", off: held === "", act: paste }];
      if (selected) items.unshift({ label: "Copy", act: () => clipboard.writeText(selected) });
      if (page) await popUpMenu(page, items);
      return chosen.text;
    },
  };
}
