/*
 * Plays a whole browser with a single tab to a tool that speaks the DevTools protocol. Commands
 * without a session, and those about the browser, are answered here from what is known of the
 * page; the others go to the page's session if they are allowed. Events flow the other way, from
 * the main session and those below it, with secrets taken out. A command gets its result or an
 * error under its own id, until the line ends and nothing more is sent.
 */
import { randomBytes } from "node:crypto";
import type { Visit, WebPage } from "../../desktop";
import { isRecord, parseJson } from "../../shared/clean";
import type { PreviewSight } from "../../shared/preview";
import { isWebUrl } from "../../shared/webAddress";
import { isAllowed, KEPT, withoutPowers, withoutSecrets } from "./allowed";

type Json = Record<string, unknown>;

interface ToolLineDeps {
  page: Pick<WebPage, "facts" | "onChange" | "visit" | "use" | "behind">;
  /** JSON for the tool. */
  send(message: string | Buffer): void;
  /** A command begins; whoever watches may want to know. */
  onCommand(method: string, params: Json): void;
  resize(sight: PreviewSight | null): Promise<void>;
  /** Why the page didn't leave for an address, when that was the app's doing. */
  refusal(): string | null;
}

export interface ToolLine {
  receive(text: string): void;
  end(): void;
}

const NO_PAGE =
  "The tab stayed where it was: that address gives no page but perhaps a file, and nothing is downloaded here.";
/**
 * Matches only when the step through the history is the whole expression, such as
 * "window.history.go(-1);". With more code behind it, a lost answer stays an error.
 */
const GONE_BACK = /^\s*(?:window\.)?history\.(?:back|forward|go)\([-\d]*\);?\s*$/;

/**
 * A browser tool's conversation with a browser that has one page, the agent's. What goes to the page goes over a session
 * of the tool's own, so that nothing that it switches off is the app's.
 */
export async function openToolLine(deps: ToolLineDeps): Promise<ToolLine> {
  const { page } = deps;
  const send = (message: Json) => deps.send(JSON.stringify(message));
  const visit: Visit = await page.visit();
  const main = randomBytes(16).toString("hex");
  // Session ids as the tool knows them. The main one is made up here; those below keep the ids
  // that the browser gave them.
  const sessions = new Map([[main, visit.session]]);
  let attached = false;
  let over = false;

  const info = () => ({
    ...{ targetId: visit.target, type: "page", title: page.facts().title, url: page.facts().url || "about:blank" },
    ...{ attached, canAccessOpener: false, browserContextId: "preview" },
  });

  // Passes a session's events on under its id, and does the same for sessions that open below it,
  // to any depth. Of the Target events only attaching and detaching get through, since the tool
  // hears of the tab itself from here.
  function relay(id: string): void {
    sessions.get(id)?.onAny((method, given) => {
      if (over) return;
      const params = (given ?? {}) as Json;
      if (method === "Target.attachedToTarget") {
        const child = String(params.sessionId);
        // Known before the event goes out, so that the tool's first command to the new session
        // finds it.
        sessions.set(child, visit.below(child));
        relay(child);
      } else if (method === "Target.detachedFromTarget") sessions.delete(String(params.sessionId));
      else if (method.startsWith("Target.")) return;
      send({ method, params: withoutSecrets(method, params), sessionId: id });
    });
  }
  relay(main);

  const attach = () => {
    // Set before info() is read, which then says that the tab is attached.
    attached = true;
    const params = { sessionId: main, targetInfo: info(), waitingForDebugger: false };
    send({ method: "Target.attachedToTarget", params });
  };

  // The last address and title seen. Other changes of the page leave them equal and send nothing.
  // They are noted before the tool attaches too, as attaching tells it the current ones anyway.
  let told = "";
  const endNews = page.onChange(() => {
    const targetInfo = info();
    const news = `${targetInfo.url} ${targetInfo.title}`;
    if (attached && news !== told) send({ method: "Target.targetInfoChanged", params: { targetInfo } });
    told = news;
  });

  /** What a browser answers for itself. */
  async function forBrowser(method: string, params: Json): Promise<Json> {
    switch (method) {
      case "Browser.getVersion":
        return (await visit.session.send("Browser.getVersion")) as unknown as Json;
      case "Target.setDiscoverTargets":
        if (params.discover) send({ method: "Target.targetCreated", params: { targetInfo: info() } });
        return {};
      case "Target.getTargets":
        return { targetInfos: [info()] };
      case "Target.getTargetInfo":
        return { targetInfo: info() };
      case "Target.getBrowserContexts":
        return { browserContextIds: [] };
      case "Target.setAutoAttach":
        // Asking twice attaches once: the tool has one session for the tab, and a second event
        // would announce it again.
        if (params.autoAttach && !attached) attach();
        return {};
      case "Target.attachToTarget":
        if (params.targetId !== visit.target) throw new Error("There is no such page.");
        if (!attached) attach();
        return { sessionId: main };
      case "Target.createTarget":
        throw new Error("There is one tab here, and no other can be opened. Open the address in it.");
      case "Browser.getWindowForTarget": {
        const { width, height } = page.facts().size;
        return { windowId: 1, bounds: { left: 0, top: 0, width, height, windowState: "normal" } };
      }
      // Answered as if done, but nothing happens: the page is the agent's and outlives the tool's
      // line.
      case "Target.detachFromTarget":
      case "Target.closeTarget":
      case "Browser.close":
        return {};
      default:
        throw new Error(`${method} is not allowed in the Preview.`);
    }
  }

  /**
   * Answers from the page are passed on unread, since a large page makes megabytes of them, and at once: a tool that heard
   * the events behind an answer first would wait for them for ever.
   */
  async function forPage(
    ...[id, method, params, pass]: [string, string, Json, (answer: Buffer) => void]
  ): Promise<Json | undefined> {
    const session = sessions.get(id);
    if (!session) throw new Error("There is no such session.");
    if (method === "Emulation.setDeviceMetricsOverride") {
      // Zero and what is no number give the usual size, and 4000 is the most: 390.4 becomes 390,
      // "x" the usual, 9000 becomes 4000.
      const size = (value: unknown, usual: number) => Math.min(Math.round(Number(value)) || usual, 4_000);
      // The size goes through the Preview instead of the tool's session, so the app knows of it.
      await deps.resize({
        width: size(params.width, 1280),
        height: size(params.height, 800),
        scale: Math.min(Number(params.deviceScaleFactor) || 1, 4),
        touch: params.mobile === true,
      });
      return {};
    }
    if (method === "Emulation.clearDeviceMetricsOverride") {
      await deps.resize(null);
      return {};
    }
    if (!isAllowed(method)) throw new Error(`${method} is not allowed in the Preview.`);
    const goes = method === "Page.navigate";
    // about:blank is the one address let through that isn't of the web.
    if (goes && params.url !== "about:blank" && !isWebUrl(String(params.url))) {
      throw new Error(
        "Only web pages can be opened in the Preview: addresses that begin with http: or https:. To look at a file, serve its folder.",
      );
    }
    // Gives back the call that ends this use. It stands in the finally below, so a command that
    // fails doesn't leave the page in use.
    const used = page.use();
    try {
      let refusal = null as string | null;
      const take = (answer: Buffer) => {
        // Only the answer to a navigation is parsed; it is short, and tells of a failure in
        // errorText while the command itself succeeds.
        const reason = goes && JSON.parse(answer.toString()).errorText;
        // The app's own reason goes first. Otherwise net::ERR_ABORTED is explained as an address
        // without a page, and any other failure, such as a refused connection, reaches the tool as
        // the browser put it.
        if (reason) refusal = deps.refusal() ?? (/ABORTED/.test(reason) ? NO_PAGE : null);
        // An answer that is held back here turns into the error thrown below, so the tool hears
        // one reply and not two.
        if (!refusal) pass(answer);
      };
      const run = () => session.relay(method, withoutPowers(method, params), take);
      await (method === "Page.captureScreenshot" ? page.behind(run) : run());
      if (refusal) throw new Error(refusal);
      return undefined;
    } catch (error) {
      // It went back, as it was told: the browser can't answer from a page that it left.
      if (method === "Runtime.evaluate" && GONE_BACK.test(String(params.expression))) {
        return { result: { type: "undefined" } };
      }
      throw error;
    } finally {
      used();
    }
  }

  return {
    async receive(text) {
      const message = parseJson(text);
      // Without a method there is nothing to do, and no reply is sent.
      if (!isRecord(message) || typeof message.method !== "string") return;
      const { id, method, sessionId } = message;
      const params = isRecord(message.params) ? message.params : {};
      const to = typeof sessionId === "string" ? { sessionId } : {};
      try {
        // Inside the try, since it may throw to refuse the command. It also hears of commands that
        // are then answered without being run.
        deps.onCommand(method, params);
        // These are answered with an empty result and reach neither the browser's part nor the
        // page.
        const forBoth = KEPT.has(method) ? {} : undefined;
        const pass = (answer: Buffer) => {
          if (over) return;
          const end = `,"sessionId":${JSON.stringify(sessionId)}}`;
          // Builds the reply around the raw bytes, without parsing them:
          // {"id":7,"result":…,"sessionId":"ab"}. Only commands with a session come this way, so
          // the session id is always a string here.
          deps.send(Buffer.concat([Buffer.from(`{"id":${JSON.stringify(id)},"result":`), answer, Buffer.from(end)]));
        };
        const isOfBrowser = typeof sessionId !== "string" || method.startsWith("Browser.");
        const result =
          forBoth ??
          (await (isOfBrowser ? forBrowser(method, params) : forPage(sessionId as string, method, params, pass)));
        // For the page's own answers the result is undefined, as they went out through pass
        // already.
        if (result && !over) send({ id, result, ...to });
      } catch (error) {
        if (!over) send({ id, error: { code: -32000, message: (error as Error).message }, ...to });
      }
    },
    end() {
      // Comes first, so that events and answers still on their way are dropped from here on.
      over = true;
      endNews();
      visit.end();
    },
  };
}
