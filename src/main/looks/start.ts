import { join } from "node:path";
import type { Services } from "../agents/services";
import type { Frame } from "../app/start";
import { lookRequests } from "./requests";
import { createLookStore, type LookStore } from "./store";

interface Needs extends Frame {
  services: Services;
}

/** How the person's window looks, which agents may change when they are asked to. */
export function startLooks({ home, dispatch, push, services }: Needs): {
  looks: Pick<LookStore, "state" | "onChange">;
} {
  const looks = createLookStore(join(home, "mods", "chat"));
  looks.onChange(() => push("chatmod-state", looks.state()));
  services.on("removed", looks.forget);
  dispatch.handle(lookRequests(looks));
  return { looks };
}
