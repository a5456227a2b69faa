import { join } from "node:path";
import type { Records } from "../agents/crew/records";
import type { Services } from "../agents/services";
import { askPage } from "../app/pageMenus";
import type { Frame } from "../app/start";
import type { Office } from "../office/start";
import { lookTools } from "./agentTools";
import { lookRequests } from "./requests";
import { watchRest } from "./rest";
import { createShots } from "./shots";
import { createLookStore, type LookStore } from "./store";

interface Needs extends Frame {
  records: Records;
  services: Services;
  office: Office;
}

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
      return (window && (await askPage(window, "outline", selector, depth))) ?? "No window is open.";
    },
    screenshot: shots.take,
  });
  app.office.offer({ chatMod: () => tools });
  return { looks };
}
