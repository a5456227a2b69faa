/*
 * Builds the terminals from the app's services, stops them when the app quits and answers the
 * windows' requests for them.
 */
import { join } from "node:path";
import type { With } from "../made";
import { terminalsRequests } from "./requests";
import { createTerminals } from "./terminals";

type Needs = With<"environment" | "identity">;

/** The person's own terminals. */
export function startTerminals({ home, environment, identity, push, taken, quit, dispatch, desktop, pageOf }: Needs) {
  const terminals = createTerminals({
    integrationDir: join(home, "shell-integration"),
    environment: environment.get,
    identityFor: identity.envFor,
    push,
    taken,
  });
  // Handed over without its object, so stop must work without this.
  quit.onEnd(terminals.stop);
  dispatch.handle(terminalsRequests({ terminals, clipboard: desktop.clipboard, pageOf }));
  return { terminals };
}
