import { guardDocuments } from "./documents";
import { type EmbeddedTold, embeddedScriptFor } from "./embeddedScript";
import { createEmitter } from "./emitter";
import type { Connection, Session } from "./protocol";
import type { DesktopWindow, EmbeddedEvents, EmbeddedPage, EmbeddedRules } from "./types";
import { capture, edit } from "./view";

/** A browser world of its own: the page's scripts can't reach what runs there. */
const WORLD = "desktop";
const BINDING = "__desktopTell";

export interface EmbeddedPages {
  all(): EmbeddedPage[];
  /** Watches the frames under a window's page or under another embedded page. */
  watch(browser: Connection, session: Session, within?: EmbeddedPage): Promise<unknown>;
}

interface EmbeddedDeps {
  window: DesktopWindow;
  rules: EmbeddedRules;
  /** The app's zoom, which an embedded page doesn't share. */
  appZoom: number;
  log(message: string): void;
}

const isWeb = (url: string) => /^https?:\/\/[^/]/i.test(url);

/** The frames of a window's page that show another site: the browser gives each a process and a session of its own. */
export function createEmbedded({ window, rules, appZoom, log }: EmbeddedDeps): EmbeddedPages {
  const pages = new Map<string, EmbeddedPage>();

  async function watch(browser: Connection, session: Session, within?: EmbeddedPage): Promise<unknown> {
    const ends = new Map<string, () => void>();
    session.on("Target.detachedFromTarget", ({ sessionId }) => {
      ends.get(sessionId)?.();
      ends.delete(sessionId);
    });
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const inner = browser.session(sessionId);
      attach(browser, session, inner, targetInfo.targetId, within).then(
        (end) => ends.set(sessionId, end),
        // A frame may be gone before it was guarded; one that isn't stays stopped.
        (error) => log(`An embedded page was not let in: ${(error as Error).message}`),
      );
    });
    return session.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "iframe" }],
    });
  }

  async function attach(
    browser: Connection,
    outer: Session,
    session: Session,
    id: string,
    within: EmbeddedPage | undefined,
  ): Promise<() => void> {
    const { frameTree } = await session.send("Page.getFrameTree");
    // Frames inside an embedded page belong to it.
    const made = within ? undefined : createPage(outer, session, id, frameTree.frame.name ?? "", frameTree.frame.url);
    const page = within ?? (made as NonNullable<typeof made>).page;

    session.on("Page.windowOpen", ({ url }) => rules.onNewWindow?.(page, url));
    session.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name === BINDING) onTold(page, JSON.parse(payload));
    });
    const source = embeddedScriptFor({ origin: "", mac: process.platform === "darwin", keys: rules.keys ?? [] });
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: BINDING, executionContextName: WORLD }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source, worldName: WORLD, runImmediately: true }),
      guardDocuments(session, {
        // Frames inside it are the page's own matter.
        allows: (url, frame) => frame !== id || !made || (rules.mayNavigate?.(page, url) ?? isWeb(url)),
        embedded: (frame) => frame === id && made !== undefined,
      }),
      watch(browser, session, page),
    ]);
    if (made) {
      pages.set(id, page);
      rules.onAttached?.(page);
    }
    await session.send("Runtime.runIfWaitingForDebugger");
    return () => {
      if (!made) return;
      pages.delete(id);
      made.end();
    };
  }

  function onTold(page: EmbeddedPage, told: EmbeddedTold): void {
    switch (told.kind) {
      case "key":
        rules.onKey?.(page, told.press);
        break;
      case "menu":
        rules.onContextMenu?.(page, told.at);
        break;
      case "external":
        rules.onNewWindow?.(page, told.url);
        break;
      default:
        told satisfies never;
    }
  }

  function createPage(outer: Session, session: Session, id: string, name: string, first: string) {
    const events = createEmitter<EmbeddedEvents>();
    let url = first;
    let destroyed = false;
    let zoom = 1;
    /** Calls a function on the frame's element in the page around it. */
    async function onElement<T>(body: string): Promise<T> {
      const { backendNodeId } = await outer.send("DOM.getFrameOwner", { frameId: id });
      const { object } = await outer.send("DOM.resolveNode", { backendNodeId });
      const { result } = await outer.send("Runtime.callFunctionOn", {
        objectId: object.objectId,
        functionDeclaration: body,
        returnByValue: true,
      });
      return result.value as T;
    }
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== id) return;
      url = frame.url;
      events.emit("navigated", url);
    });
    const page: EmbeddedPage = {
      id,
      name,
      window,
      get destroyed() {
        return destroyed;
      },
      url: () => url,
      async load(address) {
        const { errorText } = await session.send("Page.navigate", { url: address });
        if (errorText) throw new Error(errorText);
      },
      reload: () => session.send("Page.reload"),
      zoom: () => zoom,
      async setZoom(factor) {
        zoom = factor;
        await onElement(`function () { this.style.zoom = ${factor / appZoom}; }`);
      },
      focus: () => onElement("function () { this.focus(); }"),
      capture: async () =>
        capture(
          outer,
          await onElement(
            "function () { const { x, y, width, height } = this.getBoundingClientRect(); return { x, y, width, height }; }",
          ),
        ),
      edit: (command) => edit(session, command),
      copyImageAt: async () => {},
      send: (method, params) => session.send(method as "Page.enable", params as never),
      onProtocol: (event, listener) => session.on(event as "Page.frameNavigated", listener as never),
      on: events.on,
    };
    const end = () => {
      destroyed = true;
      events.emit("destroyed");
    };
    return { page, end };
  }

  return { all: () => [...pages.values()], watch };
}
