import type { Asker, Handlers } from "../../../bridge/table";
import { Refusal } from "../../../shared/refusal";
import { typeable } from "../../../shared/typed";
import { oneLine } from "../../../shared/words";

/** A running agent, as far as a typed command needs it. */
export interface CommandTaker {
  /** The agent's last activity is idle, waiting, or none. */
  atRest: boolean;
  menuOpen: boolean;
  /** Types the line into the input box and submits it. */
  type(asker: Asker, line: string): Promise<unknown> | unknown;
}

export function paletteRequests(taker: (agentId: string) => CommandTaker | undefined): Handlers {
  return {
    "run-command": async (asker, id, name, args) => {
      const agent = taker(id);
      if (!agent) throw new Refusal("That agent is not running.");
      if (!agent.atRest) throw new Refusal("Wait until it finishes its turn.");
      // The command's Enter would answer the menu.
      if (agent.menuOpen) throw new Refusal("Answer the open menu first.");
      await agent.type(asker, commandLine(name, args));
    },
  };
}

/** A command of an agent program as a person types it. Nothing in the text can press a key of its own. */
export function commandLine(name: string, args: string = ""): string {
  if (!/^[\w.-]+(:[\w.-]+)*$/.test(name)) throw new Refusal(`Not a command name: ${name}`);
  const text = oneLine(typeable(String(args)));
  return text ? `/${name} ${text}` : `/${name}`;
}
