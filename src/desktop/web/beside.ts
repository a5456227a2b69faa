import type { PreviewBox, PreviewElement, PreviewPoint } from "../../shared/preview";
import { type Frame, watchFrames } from "../frames";
import type { Connection, Session } from "../protocol";
import { describeElement, topmost } from "./element";
import { BINDING, clipboardScript, type PageTold, PLACE, pageScript, WORLD } from "./script";

/** Where the script runs beside one document. */
export interface World {
  /** Runs it; the element that it gives gets the files. */
  answer(expression: string, files?: string[]): Promise<void>;
  /** Where the thing that it asks about stands on the page; undefined for what nobody sees. */
  place(): Promise<PreviewBox | undefined>;
}

type FoundElement = Omit<PreviewElement, "picture" | "view">;

interface BesideDeps {
  browser: Connection;
  session: Session;
  page: string;
  onTold(told: PageTold, from: World): void;
  /** Called for the page, and for each frame that has a session of its own. */
  enter(session: Session): Promise<unknown>;
}

/** What runs beside a page and all frames in it, where their scripts can't change what comes out. */
export function createBeside({ browser, session: outermost, page, onTold, enter }: BesideDeps) {
  /** By the frames on other sites. */
  const sessions = new Map<string, Session>();

  async function join({ session, toWindow }: Pick<Frame, "session" | "toWindow">): Promise<void> {
    const worldOf = (contextId: number): World => ({
      async answer(expression, files) {
        const { result } = await session.send("Runtime.evaluate", { expression, contextId });
        const { objectId } = result;
        if (files && objectId) await session.send("DOM.setFileInputFiles", { files, objectId });
      },
      async place() {
        const { result } = await session.send("Runtime.evaluate", { expression: `${PLACE}()`, contextId });
        const box = await session.send("DOM.getBoxModel", { objectId: result.objectId }).catch(() => undefined);
        if (!box) return undefined;
        const { border, width, height } = box.model;
        return { ...(await toWindow({ x: border[0] ?? 0, y: border[1] ?? 0 })), width, height };
      },
    });
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name === BINDING) onTold(JSON.parse(payload), worldOf(executionContextId));
    });
    const addScript = (source: string, worldName?: string) =>
      session.send("Page.addScriptToEvaluateOnNewDocument", { source, worldName, runImmediately: true });
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: BINDING, executionContextName: WORLD }),
      addScript(pageScript(), WORLD),
      addScript(clipboardScript()),
      enter(session),
      watchFrames(
        browser,
        { session, toWindow },
        async (frame) => {
          sessions.set(frame.id, frame.session);
          await join(frame);
          return () => void sessions.delete(frame.id);
        },
        () => {},
      ),
    ]);
  }
  async function evaluate(session: Session, frameId: string, expression: string) {
    const { executionContextId } = await session.send("Page.createIsolatedWorld", { frameId, worldName: WORLD });
    return (await session.send("Runtime.evaluate", { expression, contextId: executionContextId })).result;
  }

  async function elementIn(session: Session, frame: string, { x, y }: PreviewPoint): Promise<FoundElement | null> {
    const { objectId } = await evaluate(session, frame, topmost(x, y));
    if (!objectId) return null;
    const call = async <T>(functionDeclaration: string) =>
      (await session.send("Runtime.callFunctionOn", { objectId, functionDeclaration, returnByValue: true })).result
        .value as T;
    const { node } = await session.send("DOM.describeNode", { objectId });
    if (node.frameId && /^i?frame$/i.test(node.nodeName)) {
      const inside = await call<PreviewPoint>(
        "function () { const { x, y } = this.getBoundingClientRect(); return { x: x + this.clientLeft, y: y + this.clientTop }; }",
      );
      const within = sessions.get(node.frameId) ?? session;
      const found = await elementIn(within, node.frameId, { x: x - inside.x, y: y - inside.y });
      if (found) return { ...found, box: { ...found.box, x: found.box.x + inside.x, y: found.box.y + inside.y } };
    }
    return call(describeElement);
  }

  return {
    start: () => join({ session: outermost, toWindow: async (point) => point }),
    /** Gives what comes out when that is a text or a number. */
    run: async (expression: string) => (await evaluate(outermost, page, expression)).value,
    async element({ x, y }: PreviewPoint) {
      const { value } = await evaluate(outermost, page, "visualViewport.offsetLeft + ' ' + visualViewport.offsetTop");
      // A phone's window moves over a page that is wider than it.
      const [left = 0, top = 0] = String(value).split(" ").map(Number);
      const found = await elementIn(outermost, page, { x: x + left, y: y + top });
      return found && { ...found, box: { ...found.box, x: found.box.x - left, y: found.box.y - top } };
    },
  };
}
