import { setTimeout as pause } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { createNews } from "../../shared/news";
import type { PreviewBox, PreviewPoint, PreviewSight } from "../../shared/preview";
import type { Connection, Session } from "../protocol";
import { createBeside, type World } from "./beside";
import { answersWithin } from "./busy";
import { createDrawn } from "./drawn";
import { guardPage } from "./guard";
import { createInput } from "./input";
import { createPictures } from "./pictures";
import { ANSWER, type PageTold } from "./script";
import { type PageQuestion, Stuck, type WebPage, type WebPageFacts, type WebPageRules } from "./types";

const FIRST_SIGHT: PreviewSight = { width: 1280, height: 800, scale: 1, touch: false };
/** What opens so soon after the person did something is theirs; the rest is a tool's, which needs no list and no full window. */
const PERSON_MS = 3_000;
/** On a busy computer the page may have yet to take what the person did. */
const LATE_MS = 20_000;
/** How long a page's script may work without a pause. */
const STUCK_MS = 10_000;
/** The person waits for the next address, and loses only the way back where this was too short. */
const LEAVE_MS = 1_000;
const LOOK_MS = 50;
/** A page that answers, and still isn't left, called the next one off. */
const ARRIVE_MS = 20_000;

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

/** What of a box is in sight, as a part of the whole page. */
function seenPart(box: PreviewBox, seen: Protocol.Page.VisualViewport): Protocol.Page.Viewport {
  const x = Math.max(0, box.x);
  const y = Math.max(0, box.y);
  const width = Math.min(seen.clientWidth, box.x + box.width) - x;
  const height = Math.min(seen.clientHeight, box.y + box.height) - y;
  return { x: x + seen.pageX, y: y + seen.pageY, width, height, scale: 1 };
}

export async function createWebPage({ browser, session, target, rules, userAgent }: PageDeps): Promise<OwnWebPage> {
  const events = createNews<{
    changed(): void;
    gone(): void;
    download(name: string): void;
    copy(text: string): void;
  }>();
  let facts: WebPageFacts = {
    ...{ url: "", title: "", loading: false, broken: null, canGoBack: false, canGoForward: false, fullScreen: false },
    ...{ size: { width: FIRST_SIGHT.width, height: FIRST_SIGHT.height }, cursor: "default", tooltip: "" },
    questions: [],
  };
  const change = (next: Partial<WebPageFacts>) => {
    facts = { ...facts, ...next };
    events.tell("changed");
  };
  let sight = FIRST_SIGHT;
  const pictures = createPictures(
    session,
    () => facts.size,
    () => resize(sight),
  );
  const input = createInput(session, pictures);
  const drawn = createDrawn(browser, target);
  let personAt = Number.NEGATIVE_INFINITY;
  // Not by the clock: set back, it would let a tool write into the person's clipboard.
  const isPersons = () => performance.now() - personAt < (underWay > 0 ? LATE_MS : PERSON_MS);
  let underWay = 0;
  let isFull = false;
  let clickedAt: PreviewPoint = { x: 0, y: 0 };
  let asked = 0;
  /** Who asks with a list or a field, and the number that they know their question by. */
  let asking: { id: string; world: World; key: number } | undefined;

  const ask = (question: PageQuestion, instead: (old: PageQuestion) => boolean) =>
    change({ questions: [...facts.questions.filter((old) => !instead(old)), question] });
  const drop = (isOver: (old: PageQuestion) => boolean) => {
    if (facts.questions.some(isOver)) change({ questions: facts.questions.filter((old) => !isOver(old)) });
  };
  const isPopup = ({ kind }: PageQuestion) => kind === "list" || kind === "field" || kind === "files";
  const isDialog = (question: PageQuestion) => !isPopup(question);

  async function onTold(told: PageTold, world: World): Promise<void> {
    switch (told.kind) {
      case "pointer":
        change({ cursor: told.cursor, tooltip: told.tooltip });
        break;
      case "title":
        change({ title: told.title });
        break;
      case "fullScreen":
        isFull = told.on;
        change({ fullScreen: isFull && isPersons() });
        break;
      case "copied":
        if (isPersons()) events.tell("copy", told.text);
        break;
      case "over":
        drop(isPopup);
        break;
      case "list":
      case "field":
      case "files": {
        if (!isPersons()) break;
        const { key, ...question } = told;
        const id = `page-${++asked}`;
        asking = { id, world, key };
        const box = (await world.place()) ?? { ...clickedAt, width: 0, height: 0 };
        if (asking?.id === id) ask({ id, box, ...question }, isPopup);
        break;
      }
      default:
        told satisfies never;
    }
  }

  async function lookAtHistory(): Promise<void> {
    const { currentIndex, entries } = await session.send("Page.getNavigationHistory");
    change({ canGoBack: currentIndex > 0, canGoForward: currentIndex < entries.length - 1 });
  }
  let hasBegun = false;
  const cameTo = (frame: string, url: string) => {
    if (frame !== target) return;
    const isEmpty = url.startsWith("about:blank");
    // The empty page that it began with is nowhere to go back to, also for the page's own keys and buttons. At once: a
    // tool may be on the next page soon, and would find no way back from there.
    if (!hasBegun && !isEmpty) session.send("Page.resetNavigationHistory").catch(() => {});
    hasBegun ||= !isEmpty;
    change({ url: isEmpty ? "" : url });
    void lookAtHistory().catch(() => {});
  };

  session.on("Page.frameNavigated", ({ frame }) => {
    if (frame.id !== target) return;
    isFull = false;
    const broken = frame.unreachableUrl ? "" : null;
    change({ broken, questions: [], fullScreen: false, cursor: "default", tooltip: "" });
    cameTo(target, frame.unreachableUrl ?? frame.url);
  });
  session.on("Page.navigatedWithinDocument", ({ frameId, url }) => cameTo(frameId, url));
  session.on("Page.frameStartedLoading", ({ frameId }) => frameId === target && change({ loading: true }));
  /** The browser tells only whoever asked for an address why it failed. For all others it stands on its own page. */
  async function readReason(): Promise<void> {
    const reason = await beside.run("document.querySelector('.error-code')?.textContent");
    if (facts.broken === "" && reason) change({ broken: String(reason) });
  }
  session.on("Page.frameStoppedLoading", ({ frameId }) => {
    if (frameId !== target) return;
    change({ loading: false });
    if (facts.broken === "") readReason().catch(() => {});
    void lookAtHistory().catch(() => {});
  });
  // There are no other windows: what wants one opens here.
  const openHere = (url: string) => {
    if (/^https?:/i.test(url)) navigate(url).catch(() => {});
  };
  /** The page itself, or a frame on another site. */
  async function enter(each: Session): Promise<void> {
    each.on("Page.windowOpen", ({ url, userGesture }) => userGesture && openHere(url));
    // What was clicked with Ctrl or the middle button, where the script beside the page couldn't open it.
    each.on("Page.frameRequestedNavigation", ({ url, disposition }) => /^new/.test(disposition) && openHere(url));
    each.on("Page.downloadWillBegin", ({ suggestedFilename }) => events.tell("download", suggestedFilename));
    await Promise.all([
      each.send("Emulation.setUserAgentOverride", { userAgent }),
      // Of the person's files a page gets only what they choose in the window.
      each.send("Page.setInterceptFileChooserDialog", { enabled: true, cancel: true }),
    ]);
  }
  session.on("Page.javascriptDialogOpening", ({ type, message, defaultPrompt }) => {
    const kind = type === "beforeunload" ? "leave" : type;
    ask({ id: `page-${++asked}`, kind, text: message, value: defaultPrompt ?? "" }, () => false);
  });
  session.on("Page.javascriptDialogClosed", () => drop(isDialog));

  /** Resolves when the address has answered; names the new document, which takes the old one's place next. */
  async function navigate(url: string): Promise<string | undefined> {
    const { errorText, loaderId } = await session.send("Page.navigate", { url });
    if (errorText) throw new Error(errorText);
    return loaderId;
  }

  /** The address that the person asked for wins over whatever the page says or does. */
  async function load(url: string): Promise<void> {
    const isEmpty = !facts.url;
    // The document asked for before may come yet: only this one's own counts.
    const came = new Set<string>();
    let own: string | undefined;
    const next = new Promise<boolean>((resolve) => {
      const off = session.on("Page.frameNavigated", ({ frame }) => {
        if (frame.id === target) came.add(frame.loaderId);
        if (!own || !came.has(own)) return;
        off();
        resolve(true);
      });
    });
    // A page that asks once more, right behind the one that is answered here, never ends.
    let stopListening = () => {};
    const asksAgain = new Promise<false>((resolve) => {
      stopListening = session.on(
        "Page.javascriptDialogOpening",
        ({ type }) => type !== "beforeunload" && resolve(false),
      );
    });
    const dialog = facts.questions.find(isDialog);
    if (dialog) await session.send("Page.handleJavaScriptDialog", { accept: dialog.kind === "leave" }).catch(() => {});
    const answers = () => Promise.race([answersWithin(session, LEAVE_MS), asksAgain]);
    // Whether to lose what was written there the person decides, and the page stands still meanwhile.
    const stays = () => !isEmpty && !(own && came.has(own)) && !facts.questions.some(({ kind }) => kind === "leave");
    const holds = async () => !isEmpty && !(await answers()) && stays();
    const holdsOn = async () => {
      const end = performance.now() + ARRIVE_MS;
      while (performance.now() < end && !(await holds())) await pause(LOOK_MS, undefined, { ref: false });
      return false;
    };
    const stuck = () => new Stuck("The page can't be left.");
    try {
      // Before the next one is on its way: from then on a page that is at work may tell nothing.
      if (await holds()) throw stuck();
      const loading = navigate(url).then((loader) => {
        own = loader;
        return loader;
      });
      loading.catch(() => {});
      if (await holds()) throw stuck();
      // From here on only the old page can hold the new one up.
      if (!(await loading) || !stays()) return;
      if (!(await Promise.race([next, holdsOn()])) && stays()) throw stuck();
    } finally {
      stopListening();
    }
  }

  /** A page whose script never ends can't even be left: it is closed, so that the next address finds a new one. */
  async function closeIfStuck(): Promise<void> {
    if (!facts.url || (await answersWithin(session, STUCK_MS))) return;
    // One that asks the person something stands still, too.
    if (!facts.questions.some(isDialog)) await browser.send("Target.closeTarget", { targetId: target });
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

  const page: WebPage = {
    facts: () => facts,
    onChange: (listener) => events.on("changed", listener),
    onGone: (listener) => events.on("gone", listener),
    onCopy: (listener) => events.on("copy", listener),
    onDownload: (listener) => events.on("download", listener),
    load,
    async move(move) {
      if (move === "stop") return session.send("Page.stopLoading");
      if (move === "reload") return session.send("Page.reload");
      const { currentIndex, entries } = await session.send("Page.getNavigationHistory");
      const entry = entries[currentIndex + (move === "back" ? -1 : 1)];
      if (entry) await session.send("Page.navigateToHistoryEntry", { entryId: entry.id });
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
      if (given.kind === "mouse") clickedAt = { x: given.x, y: given.y };
      // That key is the browser's own, which nobody sees here.
      if (given.kind === "key" && given.key === "Escape" && isFull) {
        if (given.does === "down") await beside.run("document.exitFullscreen()");
        return;
      }
      if (given.kind === "mouse" && given.does === "move") return input(given);
      underWay++;
      personAt = performance.now();
      try {
        await input(given);
      } finally {
        underWay--;
        personAt = performance.now();
      }
    },
    async answer(id, answer) {
      const question = facts.questions.find((each) => each.id === id);
      if (!question) return;
      if (isDialog(question)) {
        const promptText = typeof answer === "string" ? answer : undefined;
        await session.send("Page.handleJavaScriptDialog", { accept: answer !== false, promptText });
        return;
      }
      drop((old) => old === question);
      if (asking?.id !== id) return;
      const files = Array.isArray(answer) ? answer.map(String) : undefined;
      await asking.world.answer(`${ANSWER}(${asking.key}, ${JSON.stringify(files ? true : answer)})`, files);
    },
    async element(at, picked) {
      const within = await beside.element(at);
      const found = within && { ...within, view: facts.size };
      if (!found || !picked) return found;
      const { cssVisualViewport: seen } = await session.send("Page.getLayoutMetrics");
      const clip = seenPart(found.box, seen);
      if (clip.width < 1 || clip.height < 1) return found;
      const params = { format: "png", clip } as const;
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

  const beside = createBeside({
    browser,
    session,
    page: target,
    enter,
    onTold: (...told) => void onTold(...told).catch(() => {}),
  });
  await Promise.all([
    beside.start(),
    session.send("Performance.enable"),
    session.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
    guardPage(session, target, { ...rules, mayOpen }),
    resize(FIRST_SIGHT),
  ]);
  const gone = () => {
    drawn.end();
    events.tell("gone");
  };
  return { page, gone };
}
