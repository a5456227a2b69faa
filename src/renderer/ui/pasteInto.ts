import { typeable } from "../../shared/typed";
import { qm } from "./qm";

/**
 * Puts text into an agent's terminal as a whole. Typed, its digits would answer a menu that stands there, and its line
 * ends would send it in pieces; and the program knows pastes, also when its wish for them is in output long gone.
 */
export function pasteInto(agentId: string, text: string): void {
  const clean = typeable(text.replace(/\r\n?/g, "\n")).replaceAll("\n", "\r");
  qm.ptyWrite(agentId, `\x1b[200~${clean}\x1b[201~`);
}
