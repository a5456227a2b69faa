import { Stuck, type WebPage, type WebPageRules } from "../../desktop";
import type { PreviewAnswer, PreviewMove, PreviewQuestion, PreviewSight } from "../../shared/preview";
import { clipped } from "../../shared/words";
import { type Access, type CertGate, isLocal, siteOf } from "./access";
import { failureOf } from "./failures";

interface PreviewDeps {
  agentId: string;
  open(rules: WebPageRules): Promise<WebPage>;
  access: Access;
  certificates: CertGate;
  /** An address that is the app's own. */
  isOwn(url: string): boolean;
  /** The person copied that on the page. */
  onCopy(text: string): void;
  onChange(): void;
  /** How long a page may wait for the person until it gives up; undefined for as long as it takes. */
  patience(): number | undefined;
}

/** An agent's Preview: its page, once there is one, and what it asks. */
export type Preview = ReturnType<typeof createPreview>;

const FIRST: PreviewSight = { width: 1280, height: 800, scale: 1, touch: false };

type OwnQuestion = Extract<PreviewQuestion, { kind: "site" | "certificate" }>;
interface Asked {
  question: OwnQuestion;
  url: string;
  /** Where the page was. */
  from: string;
  /** Whoever stands still until it is answered. */
  waiting: Set<(ok: boolean) => void>;
}

export function createPreview(deps: PreviewDeps) {
  const { agentId, access, certificates } = deps;
  let opening: Promise<WebPage> | undefined;
  let current: WebPage | undefined;
  let failure: string | null = null;
  let refusal: string | null = null;
  let asked: Asked[] = [];
  let last = 0;
  let windowSight = FIRST;
  let toolSight: PreviewSight | null = null;
  let byPerson = false;
  /** What was shown when its page went. */
  let lastUrl = "";
  let resting = false;
  let goingTo = "";
  let loads = 0;

  const ask = (question: OwnQuestion, url: string): Asked => {
    const mine: Asked = { question, url, from: current?.facts().url ?? "", waiting: new Set() };
    // A page can go from site to site faster than anybody answers: it asks one thing of a kind.
    const before = asked;
    asked = [...before.filter((each) => each.question.kind !== question.kind), mine];
    for (const old of before) if (!asked.includes(old)) for (const end of [...old.waiting]) end(false);
    refusal = null;
    deps.onChange();
    return mine;
  };

  const rules: WebPageRules = {
    async mayOpen(url) {
      refusal = null;
      // Whoever opens something: it is no longer what is shown.
      failure = null;
      goingTo = url;
      if (deps.isOwn(url)) {
        refusal = "Quillmoor's own pages can't be opened here.";
        return false;
      }
      const known = access.allowed(url);
      const site = siteOf(url);
      if (known === false) refusal = `The person doesn't want ${site} to be opened here.`;
      if (known !== undefined) return known;
      let mine = asked.find(({ question }) => question.kind === "site" && question.site === site);
      if (!mine) {
        mine = ask({ id: `own-${++last}`, kind: "site", site, url }, url);
      }
      const { waiting } = mine;
      return new Promise((resolve) => {
        let timer: NodeJS.Timeout | undefined;
        const end = (ok: boolean) => {
          clearTimeout(timer);
          waiting.delete(end);
          if (!ok) refusal = `The person doesn't want ${site} to be opened here.`;
          resolve(ok);
        };
        waiting.add(end);
        const patience = byPerson ? undefined : deps.patience();
        if (patience === undefined) return;
        timer = setTimeout(() => {
          end(false);
          refusal = `The person hasn't answered yet whether ${site} may be opened. The question stands in the Preview: ask them to answer it, then run the same command again.`;
        }, patience);
      });
    },
    mayTrust(url, reason) {
      const { host, hostname } = new URL(url);
      // What a page loads besides is asked about only where it may be the agent's own server.
      if (url !== goingTo && !isLocal(hostname)) return false;
      const known = certificates.trusts(host);
      if (known) return true;
      if (known === false) {
        refusal = `The person doesn't trust the certificate of ${host}.`;
        return false;
      }
      if (!asked.some(({ question }) => question.kind === "certificate" && question.host === host)) {
        // With the answer the page itself is loaded again, whatever of it was refused.
        const again = url === goingTo ? url : (current?.facts().url ?? url);
        ask({ id: `own-${++last}`, kind: "certificate", host, reason: reason.replace(/^net::/, "") }, again);
      }
      // The person has the question itself before them.
      refusal = byPerson
        ? null
        : `The certificate of ${host} can't be trusted, unless the person says so in the Preview. Ask them, then run the same command again.`;
      return false;
    },
  };

  async function open(): Promise<WebPage> {
    const page = await deps.open(rules);
    current = page;
    page.onChange(deps.onChange);
    page.onCopy(deps.onCopy);
    page.onDownload((name) => {
      failure = `Nothing is saved from here. To get ${clipped(name, 80)}, open the page outside.`;
      deps.onChange();
    });
    page.onGone(() => {
      if (current !== page) return;
      lastUrl = page.facts().url;
      current = undefined;
      opening = undefined;
      failure = "The page ended. Load it again.";
      deps.onChange();
    });
    await page.resize(toolSight ?? windowSight);
    return page;
  }

  /** Its page; opened when there is none. */
  const page = () => {
    opening ??= open().catch((error) => {
      opening = undefined;
      throw error;
    });
    return opening;
  };

  /** Nobody needs that page any more. */
  async function leave(page: WebPage): Promise<void> {
    current = undefined;
    opening = undefined;
    await page.close();
  }

  async function load(url: string): Promise<void> {
    const mine = ++loads;
    failure = null;
    byPerson = true;
    try {
      const shown = await page();
      await shown.load(url).catch(async (error) => {
        if (!(error instanceof Stuck)) throw error;
        // Another address, or its end, may have taken its place meanwhile.
        if (current !== shown || mine !== loads) return;
        void leave(shown);
        await (await page()).load(url);
      });
    } catch (error) {
      // One that was called off, or waits for an answer, failed in nobody's eyes.
      const reason = (error as Error).message;
      // What was written for the agent's tool is read by the person here.
      const refused = refusal?.replace(/^The person doesn't/, "You don't") ?? null;
      if (mine === loads) failure = /ABORTED/.test(reason) ? (refused ?? failure) : failureOf(reason, url);
    } finally {
      byPerson = false;
    }
    deps.onChange();
  }

  return {
    state() {
      const facts = current?.facts();
      const questions = [...(facts?.questions ?? []), ...asked.map(({ question }) => question)];
      if (facts) {
        const { broken, ...shown } = facts;
        const reason = failure ?? (broken === null ? null : failureOf(broken, facts.url));
        return { agentId, ...shown, failure: reason, questions };
      }
      return {
        ...{ agentId, failure, url: lastUrl, title: "", loading: !!opening, canGoBack: false, canGoForward: false },
        ...{ size: { width: windowSight.width, height: windowSight.height }, cursor: "default", tooltip: "" },
        ...{ fullScreen: false, questions },
      };
    },
    page,
    /** The page that is there. */
    now: () => current,
    /** Loads what the person asked for. */
    async load(url: string) {
      // Who opens a refused site themselves thought better of it.
      if (access.allowed(url) === false) access.forget(siteOf(url));
      if (certificates.trusts(new URL(url).host) === false) certificates.forget(new URL(url).hostname);
      // Going elsewhere settles what the page asked on its way.
      const left = asked.filter(({ question }) => question.kind !== "site" || question.site !== siteOf(url));
      asked = asked.filter((each) => !left.includes(each));
      for (const { waiting } of left) for (const end of [...waiting]) end(false);
      refusal = null;
      await load(url);
    },
    async move(move: PreviewMove) {
      if (move === "resize") {
        toolSight = null;
        await current?.resize(windowSight);
        return;
      }
      const facts = current?.facts();
      // Loading tells the reason when it fails again.
      const again = move === "reload" && (facts ? facts.broken !== null && facts.url : lastUrl);
      if (again) return load(again);
      failure = null;
      await current?.move(move);
    },
    /** The size that a window has for it; a tool's goes before it. */
    show(sight: PreviewSight) {
      const { width, height, scale, touch } = windowSight;
      if (width === sight.width && height === sight.height && scale === sight.scale && touch === sight.touch) return;
      windowSight = sight;
      if (!toolSight) current?.resize(sight).catch(() => {});
    },
    /** The size that a tool gives it; null for the window's again. */
    async toolSight(sight: PreviewSight | null) {
      if (!sight && !toolSight) return;
      toolSight = sight;
      await current?.resize(sight ?? windowSight);
    },
    async answer(id: string, answer: PreviewAnswer) {
      const mine = asked.find(({ question }) => question.id === id);
      if (!mine) return void (await current?.answer(id, answer));
      const { question, waiting, url, from } = mine;
      const ok = answer === true;
      asked = asked.filter((each) => each !== mine);
      if (question.kind === "site") {
        access.answer(question.site, ok);
        for (const end of [...waiting]) end(ok);
      } else {
        certificates.answer(question.host, ok);
        const now = current?.facts().url;
        if (ok && (now === from || now === url)) await load(url);
      }
      deps.onChange();
    },
    /** Why an address was not opened since it was last asked; null for no reason of ours. */
    refusal: () => refusal,
    /** Nobody needs its page now: that goes, and comes back when somebody looks. */
    async rest() {
      const page = current;
      if (!page) return;
      lastUrl = page.facts().url;
      resting = lastUrl !== "";
      await leave(page);
    },
    /** Somebody looks again. */
    wake() {
      if (resting && !current) void load(lastUrl);
      resting = false;
    },
    async close() {
      for (const { waiting } of asked) for (const end of [...waiting]) end(false);
      opening = undefined;
      if (current) await leave(current);
    },
  };
}
