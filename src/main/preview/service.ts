/*
 * Keeps one Preview per agent, created on first need, and ties it to the windows that show it and
 * the browser tools that drive it. Changes in a Preview are gathered for a moment, then pushed to
 * the windows and handed on as questions. A tool's connection wakes the page, opens a line to it
 * and reports what the tool does. Both sides share the maps kept here by agent id, and closing an
 * agent's Preview removes its entries from them.
 */
import type { Push } from "../../bridge/table";
import type { DesktopWindow, WebPages } from "../../desktop";
import type { PreviewQuestion, PreviewSight, PreviewSite } from "../../shared/preview";
import { steadyNow } from "../base/clock";
import { type Access, type CertGate, isLocal } from "./access";
import { actionOf } from "./activity";
import type { EndpointDeps } from "./endpoint";
import { createPreview, type Preview } from "./preview";
import { openToolLine } from "./toolLine";
import { createLooks } from "./watchers";

/** Changes that come together are told once. */
const TELL_MS = 30;
/** A tool gives up on a command after half a minute: it hears why before. */
const PATIENCE_MS = 20_000;
const ACTIVITY_MS = 500;

interface PreviewsDeps {
  pages: WebPages;
  access: Access;
  certificates: CertGate;
  push: Push;
  windowWith(id: string): DesktopWindow | undefined;
  /** What the agent's Preview asks the person now; nothing once it is gone. */
  asks(agentId: string, questions: readonly PreviewQuestion[]): void;
  isOwn(url: string): boolean;
  /** Puts it on the person's clipboard. */
  copy(text: string): Promise<void>;
  mayUse(agentId: string): boolean;
}

export interface Previews {
  of(agentId: string): Preview;
  /** The Preview that there is. */
  known(agentId: string): Preview | undefined;
  /** That window shows the agent's Preview, until it says null or is gone. */
  watch(windowId: string, agentId: string, sight: PreviewSight | null): void;
  connect: EndpointDeps["connect"];
  sites(): Promise<PreviewSite[]>;
  forget(site?: string): Promise<void>;
  /** The agent sleeps: unless somebody looks, its page takes no more of the computer. */
  rest(agentId: string): Promise<void>;
  close(agentId: string): Promise<void>;
}

/**
 * One agent's entry, shared by all its tool connections. The two times come from the steady clock
 * and serve only to measure spans; what is pushed carries the date's clock instead.
 */
interface Tools {
  connections: number;
  workedAt: number;
  action: string | null;
  toldAt: number;
  size: PreviewSight | null;
}

export function createPreviews(deps: PreviewsDeps): Previews {
  const { pages, access, push } = deps;
  const previews = new Map<string, Preview>();
  const telling = new Map<string, NodeJS.Timeout>();
  const tools = new Map<string, Tools>();
  const looks = createLooks({
    pageOf: (id) => previews.get(id)?.now(),
    windowWith: deps.windowWith,
    resize: (id, sight) => previews.get(id)?.show(sight),
  });

  // The first change starts the timer and those that follow within 30 ms add nothing, since the
  // state is read only when it fires. Changes at 0, 10 and 25 ms give one push at about 30 ms,
  // with the newest state.
  function tellSoon(agentId: string): void {
    if (telling.has(agentId)) return;
    const tell = () => {
      // Goes first, so that a change from here on starts a timer of its own.
      telling.delete(agentId);
      const preview = previews.get(agentId);
      // The Preview may have been closed while the timer ran.
      if (!preview) return;
      const state = preview.state();
      push("preview-state", state);
      deps.asks(agentId, state.questions);
      looks.follow(agentId);
    };
    telling.set(agentId, setTimeout(tell, TELL_MS));
  }

  // Stores the entry that it makes, so that callers can hold on to it and change it in place.
  const toolsOf = (agentId: string): Tools => {
    const known = tools.get(agentId) ?? { connections: 0, workedAt: 0, action: null, toldAt: 0, size: null };
    tools.set(agentId, known);
    return known;
  };
  function tellActivity(agentId: string): void {
    const { connections, action, size } = toolsOf(agentId);
    toolsOf(agentId).toldAt = steadyNow();
    const own = size && { width: size.width, height: size.height };
    push("browser-activity", { agentId, action, connections, size: own, at: Date.now() });
  }

  function of(agentId: string): Preview {
    const known = previews.get(agentId);
    if (known) return known;
    const preview = createPreview({
      ...{ agentId, access, certificates: deps.certificates, isOwn: deps.isOwn },
      open: pages.open,
      onCopy: (text) => void deps.copy(text).catch(() => {}),
      onChange: () => tellSoon(agentId),
      // Worked out at each call: 20 seconds while the last command with an action is less than 20
      // seconds old, and no limit after that, when nobody but the person may be waiting.
      patience: () => (steadyNow() - toolsOf(agentId).workedAt < PATIENCE_MS ? PATIENCE_MS : undefined),
    });
    previews.set(agentId, preview);
    return preview;
  }

  return {
    of,
    known: (agentId) => previews.get(agentId),
    watch(windowId, agentId, sight) {
      if (!sight) return looks.end(windowId, agentId);
      const preview = of(agentId);
      // The size is set before the page wakes, and the look begins last, when there is a Preview
      // to look at.
      preview.show(sight);
      preview.wake();
      looks.begin(windowId, agentId, sight);
    },
    async connect(agentId, send, leave) {
      const preview = of(agentId);
      const own = toolsOf(agentId);
      preview.wake();
      const page = await preview.page();
      page.onGone(leave);
      const line = await openToolLine({
        page,
        send,
        onCommand(method, params) {
          // Asked again at each command, since the setting can change while the line is open. The
          // error goes back to the tool as the command's answer.
          if (!deps.mayUse(agentId)) throw new Error("The person switched browser tools off.");
          const action = actionOf(method, params);
          // Commands without an action are neither reported nor counted as work.
          if (!action) return;
          own.workedAt = steadyNow();
          const isNew = action !== own.action;
          own.action = action;
          // A new action is told at once, the same one again only after more than 500 ms. Clicks
          // at 0, 300 and 600 ms are told at 0 and 600.
          if (isNew || own.workedAt - own.toldAt > ACTIVITY_MS) tellActivity(agentId);
        },
        async resize(sight) {
          own.size = sight;
          await preview.toolSight(sight);
        },
        refusal: preview.refusal,
      });
      // Counted only now that the line is open: if the page or the line fails, no connection stays
      // behind in the count.
      own.connections++;
      tellActivity(agentId);
      return {
        receive: line.receive,
        end() {
          line.end();
          own.connections--;
          own.action = null;
          // The size belongs to all connections of the agent together, so only the last one to end
          // gives it up.
          if (!own.connections && own.size) {
            own.size = null;
            void preview.toolSight(null).catch(() => {});
          }
          tellActivity(agentId);
        },
      };
    },
    async sites() {
      const answers = new Map(access.all());
      const cookies = await pages.sites();
      // A site may have an answer, cookies or both; the set lists it once.
      const names = [...new Set([...answers.keys(), ...cookies.keys()])].sort();
      return names.map((site) => ({
        site,
        allowed: answers.get(site) ?? (isLocal(site) ? null : (access.allowed(`https://${site}`) ?? null)),
        cookies: cookies.get(site) ?? 0,
      }));
    },
    async forget(site) {
      access.forget(site);
      deps.certificates.forget(site);
      await pages.clear(site);
    },
    async rest(agentId) {
      // Reads the map directly, so that asking about an agent without tools makes no entry for it.
      if (!looks.at(agentId) && !tools.get(agentId)?.connections) await previews.get(agentId)?.rest();
    },
    async close(agentId) {
      const preview = previews.get(agentId);
      // Out of the map before the page closes: a timer that still runs then finds no Preview and
      // brings back no questions after the empty list below.
      previews.delete(agentId);
      tools.delete(agentId);
      deps.asks(agentId, []);
      await preview?.close();
    },
  };
}
