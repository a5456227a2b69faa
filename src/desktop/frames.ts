import { type FrameTold, frameScriptFor } from "./frameScript";
import { attachToAll, type Connection, type Session } from "./protocol";
import type { KeyRule } from "./types";

/** A browser world of its own: the page's scripts can't reach what runs there. */
const WORLD = "desktop";
const BINDING = "__desktopFrame";

interface Point {
  x: number;
  y: number;
}

/** A frame on another site than the page around it: the browser gives it a process and a session of its own. */
export interface Frame {
  id: string;
  session: Session;
  /** The frame's element in the page around it, on which a function can be called. */
  onElement<T>(body: string): Promise<T>;
  /** A point of the frame as a point of the window's page. */
  toWindow(point: Point): Promise<Point>;
}

type Around = Pick<Frame, "session" | "toWindow">;

/** Runs the guards in the frames of a session, out of reach of their scripts; `exceptTop` leaves its outermost page out. */
export async function guardFrames(
  session: Session,
  rules: { keys: readonly KeyRule[]; exceptTop: boolean },
  onTold: (told: FrameTold) => void,
): Promise<void> {
  session.on("Runtime.bindingCalled", ({ name, payload }) => {
    if (name === BINDING) onTold(JSON.parse(payload));
  });
  const source = frameScriptFor({ ...rules, origin: "", mac: process.platform === "darwin", binding: BINDING });
  await Promise.all([
    session.send("Runtime.enable"),
    session.send("Runtime.addBinding", { name: BINDING, executionContextName: WORLD }),
    session.send("Page.addScriptToEvaluateOnNewDocument", { source, worldName: WORLD, runImmediately: true }),
  ]);
}

/**
 * Tells of each frame on another site below a page. The frame stands still until `enter` is done with it; what `enter`
 * gives is called when the frame is gone.
 */
export async function watchFrames(
  browser: Connection,
  around: Around,
  enter: (frame: Frame) => Promise<() => void>,
  log: (message: string) => void,
): Promise<void> {
  const ends = new Map<string, () => void>();
  around.session.on("Target.detachedFromTarget", ({ sessionId }) => {
    ends.get(sessionId)?.();
    ends.delete(sessionId);
  });
  around.session.on("Target.attachedToTarget", async ({ sessionId, targetInfo }) => {
    const frame = createFrame(around, browser.session(sessionId), targetInfo.targetId);
    try {
      ends.set(sessionId, await enter(frame));
      await frame.session.send("Runtime.runIfWaitingForDebugger");
    } catch (error) {
      // Mostly it was gone again at once. One that is there stays stopped.
      log(`An embedded page was not let in: ${(error as Error).message}`);
    }
  });
  await attachToAll(around.session, "iframe");
}

function createFrame(around: Around, session: Session, id: string): Frame {
  async function onElement<T>(body: string): Promise<T> {
    const { backendNodeId } = await around.session.send("DOM.getFrameOwner", { frameId: id });
    const { object } = await around.session.send("DOM.resolveNode", { backendNodeId });
    const { result } = await around.session.send("Runtime.callFunctionOn", {
      objectId: object.objectId,
      functionDeclaration: body,
      returnByValue: true,
    });
    return result.value as T;
  }
  return {
    id,
    session,
    onElement,
    async toWindow({ x, y }) {
      const inside = await onElement<Point & { zoom: number }>(`function () {
        const { x, y } = this.getBoundingClientRect();
        const zoom = this.currentCSSZoom ?? 1;
        return { x: x + this.clientLeft * zoom, y: y + this.clientTop * zoom, zoom };
      }`);
      return around.toWindow({ x: inside.x + x * inside.zoom, y: inside.y + y * inside.zoom });
    },
  };
}
