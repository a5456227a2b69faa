import { setTimeout as pause } from "node:timers/promises";
import type { PreviewElement, PreviewSight } from "../../shared/preview";
import { createEmitter } from "../emitter";
import type { Connection, Session } from "../protocol";
import { createDrawn } from "./drawn";
import { elementAt } from "./element";
import { guardPage } from "./guard";
import { createInput } from "./input";
import { createPictures } from "./pictures";
import { ANSWER, BINDING, type PageTold, pageScript, WORLD } from "./script";
import type { PageQuestion, WebPage, WebPageFacts, WebPageRules } from "./types";

const FIRST_SIGHT: PreviewSight = { width: 1280, height: 800, scale: 1, touch: false };
/** A list that opens so soon after the person did something is theirs; others are a tool's, which needs none. */
const PERSON_MS = 3_000;
const STUCK_MS = 6_000;

export interface OwnWebPage {
  page: WebPage;
  gone(): void;
}

interface PageDeps {
  browser: Connection;
  session: Session;
  target: string;
  rules: WebPageRules;
  userAgent: string;
}

export async function createWebPage({ browser, session, target, rules, userAgent }: PageDeps): Promise<OwnWebPage> {
  const events = createEmitter<{ changed: []; gone: [] }>();
  let facts: WebPageFacts = {
    ...{ url: "", title: "", loading: false, broken: null, canGoBack: false, canGoForward: false, fullScreen: false },
    ...{ size: { width: FIRST_SIGHT.width, height: FIRST_SIGHT.height }, cursor: "default", tooltip: "" },
    questions: [],
  };
  const change = (next: Partial<WebPageFacts>) => {
    facts = { ...facts, ...next };
    events.emit("changed");
  };
  let sight = FIRST_SIGHT;
  const pictures = createPictures(
    session,
    () => facts.size,
    () => resize(sight),
  );
  const input = createInput(session);
  const drawn = createDrawn(browser, target);
  let personAt = 0;
  let asked = 0;
  /** The world of the frame that asks with a list or a field, and the number that it knows its question by. */
  let asking: { id: string; world: number; key: number } | undefined;

  const ask = (question: PageQuestion, instead: (old: PageQuestion) => boolean) =>
    change({ questions: [...facts.questions.filter((old) => !instead(old)), question] });
  const drop = (isOver: (old: PageQuestion) => boolean) => {
    if (facts.questions.some(isOver)) change({ questions: facts.questions.filter((old) => !isOver(old)) });
  };
  const isPopup = ({ kind }: PageQuestion) => kind === "list" || kind === "field" || kind === "files";

  function onTold(told: PageTold, world: number): void {
    switch (told.kind) {
      case "pointer":
        change({ cursor: told.cursor, tooltip: told.tooltip });
        break;
      case "title":
        change({ title: told.title });
        break;
      case "fullScreen":
        change({ fullScreen: told.on });
        break;
      case "over":
        drop(isPopup);
        break;
      case "list":
      case "field":
      case "files": {
        if (Date.now() - personAt > PERSON_MS) break;
        const { key, ...question } = told;
        const id = `page-${++asked}`;
        asking = { id, world, key };
        ask({ id, ...question }, isPopup);
        break;
      }
      default:
        told satisfies never;
    }
  }

  async function lookAtHistory(): Promise<void> {
    const { currentIndex, entries } = await session.send("Page.getNavigationHistory");
    // The empty page that it began with is nowhere to go back to.
    const first = entries[0]?.url.startsWith("about:blank") ? 1 : 0;
    change({ canGoBack: currentIndex > first, canGoForward: currentIndex < entries.length - 1 });
  }
  const cameTo = (frame: string, url: string) => {
    if (frame !== target) return;
    change({ url: url.startsWith("about:blank") ? "" : url });
    void lookAtHistory().catch(() => {});
  };

  session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
    if (name === BINDING) onTold(JSON.parse(payload), executionContextId);
  });
  session.on("Page.frameNavigated", ({ frame }) => {
    if (frame.id !== target) return;
    const broken = frame.unreachableUrl ? "" : null;
    change({ broken, questions: [], fullScreen: false, cursor: "default", tooltip: "" });
    cameTo(target, frame.unreachableUrl ?? frame.url);
  });
  session.on("Page.navigatedWithinDocument", ({ frameId, url }) => cameTo(frameId, url));
  session.on("Page.frameStartedLoading", ({ frameId }) => frameId === target && change({ loading: true }));
  /** The browser tells only whoever asked for an address why it failed. For all others it stands on its own page. */
  async function readReason(): Promise<void> {
    const reason = await beside<string>("document.querySelector('.error-code')?.textContent ?? ''");
    if (facts.broken === "") change({ broken: reason });
  }
  session.on("Page.frameStoppedLoading", ({ frameId }) => {
    if (frameId !== target) return;
    change({ loading: false });
    if (facts.broken === "") readReason().catch(() => {});
    void lookAtHistory().catch(() => {});
  });
  // There are no other windows: what wants one opens here.
  session.on("Page.windowOpen", ({ url, userGesture }) => {
    if (userGesture && /^https?:/i.test(url)) load(url).catch(() => {});
  });
  session.on("Page.javascriptDialogOpening", ({ type, message, defaultPrompt }) => {
    const kind = type === "beforeunload" ? "leave" : type;
    ask({ id: `page-${++asked}`, kind, text: message, value: defaultPrompt ?? "" }, () => false);
  });
  session.on("Page.javascriptDialogClosed", () => drop((old) => !isPopup(old)));

  async function load(url: string): Promise<void> {
    const { errorText } = await session.send("Page.navigate", { url });
    if (errorText) throw new Error(errorText);
  }

  /** A page whose script never ends can't even be left: it is closed, so that the next address finds a new one. */
  async function closeIfStuck(): Promise<void> {
    const answers = session.send("Runtime.evaluate", { expression: "0" }).then(
      () => true,
      () => true,
    );
    if (await Promise.race([answers, pause(STUCK_MS, false, { ref: false })])) return;
    // One that asks the person something stands still, too.
    if (facts.questions.every(isPopup)) await browser.send("Target.closeTarget", { targetId: target });
  }
  async function mayOpen(url: string): Promise<boolean> {
    const may = await rules.mayOpen(url);
    if (may) closeIfStuck().catch(() => {});
    return may;
  }

  async function resize(given: PreviewSight): Promise<void> {
    sight = given;
    const { width, height, scale, touch } = given;
    await Promise.all([
      session.send("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: scale, mobile: touch }),
      session.send("Emulation.setTouchEmulationEnabled", { enabled: touch }),
    ]);
    change({ size: { width, height } });
    pictures.restart();
  }

  /** Runs it beside the page, where its scripts can't change what comes out. */
  async function beside<T>(expression: string): Promise<T> {
    const { executionContextId } = await session.send("Page.createIsolatedWorld", {
      frameId: target,
      worldName: WORLD,
    });
    const { result } = await session.send("Runtime.evaluate", {
      expression,
      contextId: executionContextId,
      returnByValue: true,
    });
    return result.value as T;
  }

  const page: WebPage = {
    facts: () => facts,
    onChange: (listener) => events.on("changed", listener),
    onGone: (listener) => events.on("gone", listener),
    load,
    async move(move) {
      if (move === "stop") return session.send("Page.stopLoading");
      if (move === "reload") return session.send("Page.reload");
      const { currentIndex, entries } = await session.send("Page.getNavigationHistory");
      const entry = entries[currentIndex + (move === "back" ? -1 : 1)];
      if (entry && !entry.url.startsWith("about:blank")) {
        await session.send("Page.navigateToHistoryEntry", { entryId: entry.id });
      }
    },
    resize,
    watch(listener) {
      const stops = [drawn.use(), pictures.watch(listener)];
      return () => {
        for (const stop of stops) stop();
      };
    },
    use: drawn.use,
    behind: pictures.behind,
    async input(given) {
      if (given.kind !== "mouse" || given.does !== "move") personAt = Date.now();
      // That key is the browser's own, which nobody sees here.
      if (given.kind === "key" && given.key === "Escape" && facts.fullScreen) {
        if (given.does === "down") await beside("document.exitFullscreen()");
        return;
      }
      await pictures.makeWay();
      await input(given);
    },
    async answer(id, answer) {
      const question = facts.questions.find((each) => each.id === id);
      if (!question) return;
      if (!isPopup(question)) {
        const promptText = typeof answer === "string" ? answer : undefined;
        await session.send("Page.handleJavaScriptDialog", { accept: answer !== false, promptText });
        return;
      }
      drop((old) => old === question);
      if (asking?.id !== id) return;
      const expression = `${ANSWER}(${asking.key}, ${JSON.stringify(answer)})`;
      await session.send("Runtime.evaluate", { expression, contextId: asking.world });
    },
    selection: () =>
      beside(`(() => {
        const field = document.activeElement;
        const part = field && "selectionStart" in field && field.type !== "password"
          ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0) : "";
        return part || String(getSelection());
      })()`),
    async element({ x, y }, picked) {
      const found = await beside<PreviewElement | null>(elementAt(x, y));
      if (!found || !picked || found.box.width < 1 || found.box.height < 1) return found;
      const params = { format: "png", clip: { ...found.box, scale: 1 } } as const;
      const { data } = await pictures.behind(() => session.send("Page.captureScreenshot", params));
      return { ...found, picture: new Uint8Array(Buffer.from(data, "base64")) };
    },
    async visit() {
      const { sessionId } = await browser.send("Target.attachToTarget", { targetId: target, flatten: true });
      return {
        target,
        session: browser.session(sessionId),
        below: browser.session,
        end: () => void browser.send("Target.detachFromTarget", { sessionId }).catch(() => {}),
      };
    },
    async close() {
      await browser.send("Target.closeTarget", { targetId: target }).catch(() => {});
    },
  };

  await Promise.all([
    session.send("Page.enable"),
    session.send("Runtime.enable"),
    session.send("Runtime.addBinding", { name: BINDING, executionContextName: WORLD }),
    session.send("Page.addScriptToEvaluateOnNewDocument", {
      source: pageScript(),
      worldName: WORLD,
      runImmediately: true,
    }),
    session.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
    session.send("Emulation.setUserAgentOverride", { userAgent }),
    guardPage(session, target, { ...rules, mayOpen }),
    resize(FIRST_SIGHT),
  ]);
  const gone = () => {
    drawn.end();
    events.emit("gone");
  };
  return { page, gone };
}
