import { randomUUID } from "node:crypto";
import type { Push } from "../../bridge/table";
import type { DesktopWindow } from "../../desktop";
import { askPage } from "../app/pageMenus";

interface ShotDeps {
  windows: { front(): Pick<DesktopWindow, "destroyed" | "capture" | "ask"> | undefined };
  push: Push;
  nameOf(agentId: string): string;
}

export type Shots = ReturnType<typeof createShots>;

const WAIT_MS = 60_000;
const WIDEST = 1100;

/** Pictures of the window for agents. The person is asked each time, in every window, and the first answer counts. */
export function createShots({ windows, push, nameOf }: ShotDeps) {
  const waiting = new Map<string, (allowed: boolean) => void>();

  async function isAllowed(agent: string, left?: AbortSignal): Promise<boolean> {
    const id = randomUUID();
    const answered = new Promise<boolean>((answer) => {
      waiting.set(id, answer);
      left?.addEventListener("abort", () => answer(false));
    });
    const late = setTimeout(() => waiting.get(id)?.(false), WAIT_MS);
    push("shot-ask", { id, agent });
    const allowed = await answered;
    clearTimeout(late);
    waiting.delete(id);
    push("shot-over", id);
    return allowed;
  }

  return {
    answer: (id: string, allowed: boolean): void => waiting.get(id)?.(allowed),

    /** A PNG in base64; null when no window is open or the person doesn't allow it. */
    async take(agentId: string, left?: AbortSignal): Promise<string | null> {
      const window = windows.front();
      if (!window || !(await isAllowed(nameOf(agentId), left)) || window.destroyed) return null;
      // Else the question would be in the picture.
      await askPage(window, "drawn");
      return Buffer.from(await window.capture(WIDEST)).toString("base64");
    },
  };
}
