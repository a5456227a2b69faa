/*
 * Wires one look store to the rest of the app. Each change is pushed as a whole new state, while
 * the requests and the agents' tools act on that same store. The watch for stuck windows runs
 * beside them until the app quits. The caller gets back only the state and a way to listen for
 * changes.
 */
import { join } from "node:path";
import { askPage } from "../app/pageMenus";
import type { With } from "../made";
import { lookTools } from "./agentTools";
import { lookRequests } from "./requests";
import { watchRest } from "./rest";
import { createShots } from "./shots";
import { createLookStore, type LookStore } from "./store";

type Needs = With<"records" | "services" | "office">;

/** How the person's window looks, which agents may change when they are asked to. */
export function startLooks(app: Needs): { looks: Pick<LookStore, "state" | "onChange"> } {
  const { home, windows, push, records, services } = app;
  const looks = createLookStore(join(home, "mods", "chat"));
  looks.onChange(() => push("chatmod-state", looks.state()));
  services.on("removed", looks.forget);

  app.quit.onEnd(watchRest({ windows: windows.live, looks }));

  const nameOf = (agentId: string) => records.byId(agentId)?.name ?? "An agent";
  const shots = createShots({ windows, push, nameOf });
  app.dispatch.handle(lookRequests(looks, shots));
  const tools = lookTools({
    looks,
    nameOf,
    async outline(selector, depth) {
      const window = windows.front();
      // A missing window and an answer of null or undefined both end in this sentence; an empty
      // outline would pass through.
      return (window && (await askPage(window, "outline", selector, depth))) ?? "No window is open.";
    },
    screenshot: shots.take,
  });
  app.office.offer({ chatMod: () => tools });
  return { looks };
}
