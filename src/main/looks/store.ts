// The chat look of the whole app: the one in force, a draft that waits for the person, and all that were kept before.
// Agents only write drafts; what is in force the person alone decides.

import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { type ChatMod, EMPTY_MOD, isEmptyMod } from "../../shared/looks/look";
import type { ChatModState, LookOutcome, VersionMeta } from "../../shared/looks/state";
import { TOOL } from "../../shared/mcp/office";
import { createNews } from "../../shared/news";
import { Refusal } from "../../shared/refusal";
import type { Stop } from "../base/timers";
import { checkMod } from "./checks/checkMod";
import { edited, editProblems, type LookEdit } from "./edit";
import { lookFiles, type StoredLook, withMeta } from "./lookFiles";
import { MOST_OUTCOMES, metaIn, nameIn, outcomeSentence, outcomesIn, reasonIn, unsignedMeta } from "./records";
import { createStuck } from "./stuck";
import { about, createVersions, holdsNothing, modIn } from "./versions";

interface LookInput extends LookEdit {
  /** Asks for the system look, whatever else is given. */
  reset?: boolean;
  /** One sentence for the person. */
  why?: string;
  /** The name of the agent that writes. */
  by?: string;
  /** Its id: what it writes from must be what there is now. */
  who?: string;
}

interface Draft {
  id: string;
  mod: ChatMod;
  by: string | null;
  why: string;
  /** Its widgets may load their data. */
  data: boolean;
}

export type LookStore = ReturnType<typeof createLookStore>;

const ANOTHER = "Another look waits by now: see it first, then decide.";
const UNREADABLE = "That look can't be shown any more: its file is gone, or nothing in it can be read.";
const STALE =
  "The look changed since you last read it (the person pressed Keep or Undo, restored it, or another agent wrote), or " +
  `you have not read it yet. Call ${TOOL.chat_mod_get} to see what is in force now, then write again from that.`;

export function createLookStore(folder: string, now: () => number = Date.now) {
  const news = createNews<{ changed(): void }>();
  const files = lookFiles(folder);
  const versions = createVersions(files);
  const stuck = createStuck(files);
  let inForce = readInForce();
  let draft = readDraft();
  let recent = outcomesIn(files.outcomes());
  let state: ChatModState | undefined;
  let changes = 0;
  /** How many changes there had been when each agent last read the look. */
  const seen = new Map<string, number>();

  function readInForce(): { mod: ChatMod; meta?: VersionMeta } {
    const found = files.current();
    const meta = metaIn(found?.meta);
    // The app ended in the middle of a switch: the files in force may be of two looks, and the version's own is whole.
    const stored = (meta && versions.look(meta.n)) ?? found;
    const mod = stored ? modIn(stored) : EMPTY_MOD;
    if (!stored || isEmptyMod(mod)) {
      // Nothing of it shows today; that is no reason to write over it later.
      if (stored && meta) versions.add(stored, meta);
      return { mod: EMPTY_MOD };
    }
    if (meta && stored !== found) {
      files.writeCurrent({ ...stored, meta });
      versions.remove(meta.n);
    }
    return { mod, meta: meta ?? unsignedMeta(versions.highest() + 1, files.currentTime()) };
  }

  function readDraft(): Draft | undefined {
    const stored = files.draft();
    if (!stored) return undefined;
    const { by, why } = stored;
    const mod = modIn(stored);
    // An empty draft asks for the system look, and this one doesn't.
    if (isEmptyMod(mod) && !holdsNothing(stored)) return undefined;
    // It was kept, and the app ended before the draft was gone.
    if (isDeepStrictEqual(mod, inForce.mod)) return undefined;
    return { id: randomUUID(), mod, by: nameIn(by) || null, why: reasonIn(why), data: false };
  }

  function changed(): void {
    changes++;
    state = undefined;
    news.tell("changed");
  }

  function stateNow(): ChatModState {
    const { mod, meta } = inForce;
    const listed = versions
      .all()
      .filter(({ n }) => n !== meta?.n)
      .map((version) => ({ ...version, active: false }));
    if (meta) listed.push({ ...about(mod, meta), active: true });
    return {
      current: mod,
      draft: draft?.mod ?? null,
      draftId: draft?.id ?? "",
      draftBy: draft?.by ?? null,
      draftWhy: draft?.why ?? "",
      versions: listed.sort((a, b) => b.n - a.n),
      draftData: draft?.data ?? false,
      recent,
      aside: { current: stuck.has(mod.css), draft: draft !== undefined && stuck.has(draft.mod.css) },
    };
  }

  function setDraft(mod: ChatMod, { by, why, who }: LookInput): void {
    const next = { id: randomUUID(), mod, by: nameIn(by), why: reasonIn(why), data: false };
    files.writeDraft({ ...mod, by: next.by, why: next.why });
    draft = { ...next, by: next.by || null };
    changed();
    if (who !== undefined) seen.set(who, changes);
  }

  /** The draft that the person saw; undefined when none waits any more. */
  function answered(id: string): Draft | undefined {
    if (draft && draft.id !== id) throw new Refusal(ANOTHER);
    return draft;
  }

  /** A look's old file goes when it stands in its new place: whatever fails in between, no look is lost. */
  function putInForce(mod: ChatMod, stored: StoredLook, meta?: VersionMeta): void {
    const left = inForce.meta;
    // It is wanted now, whatever became of it before.
    stuck.forget(mod.css);
    // It is there already when a switch failed half-way, and then it alone is whole.
    if (left && !versions.metaOf(left.n)) versions.add(files.wholeCurrent() ?? inForce.mod, left);
    // The files in force are two: until both are there, it stands whole among the versions.
    if (meta && !versions.metaOf(meta.n)) versions.add(stored, meta);
    if (meta) files.writeCurrent({ ...stored, meta });
    else files.clearCurrent();
    inForce = { mod, meta };
    if (meta) versions.remove(meta.n);
    versions.thinOut();
  }

  /** Whatever the person decides, no draft waits any more. */
  function decided(outcome: Omit<LookOutcome, "at">): void {
    draft = undefined;
    recent = [{ at: now(), ...outcome }, ...recent].slice(0, MOST_OUTCOMES);
    try {
      files.clearDraft();
      files.writeOutcomes(recent);
    } finally {
      changed();
    }
  }

  return {
    onChange: (listener: () => void): Stop => news.on("changed", listener),
    /** The same object until something changes. */
    state: (): ChatModState => (state ??= stateNow()),

    /** The agent knows now what there is. */
    read: (agentId: string): void => void seen.set(agentId, changes),
    forget: (agentId: string): void => void seen.delete(agentId),

    /** Makes a draft, or names all that is wrong with it and changes nothing. */
    write(input: LookInput): string[] {
      if (input.who !== undefined && seen.get(input.who) !== changes) {
        return [recent[0] ? `${STALE} Most recently, ${outcomeSentence(recent[0])}.` : STALE];
      }
      if (input.reset) {
        setDraft(EMPTY_MOD, input);
        return [];
      }
      const unclear = editProblems(input);
      if (unclear.length > 0) return unclear;
      const { mod, problems } = checkMod(edited(draft?.mod ?? inForce.mod, input));
      if (problems.length === 0) setDraft(mod, input);
      return problems;
    },

    keep(draftId: string): void {
      const kept = answered(draftId);
      if (!kept) return;
      const { mod, by, why } = kept;
      const meta = {
        n: Math.max(versions.highest(), inForce.meta?.n ?? 0) + 1,
        by: by ?? "",
        why,
        at: now(),
        name: "",
      };
      putInForce(mod, mod, isEmptyMod(mod) ? undefined : meta);
      decided({ outcome: "kept", by: by ?? "An agent", why });
    },
    undo(draftId: string): void {
      const undone = answered(draftId);
      if (undone) decided({ outcome: "undone", by: undone.by ?? "An agent", why: undone.why });
    },
    loadData(draftId: string): void {
      const waiting = answered(draftId);
      if (!waiting || waiting.data) return;
      draft = { ...waiting, data: true };
      changed();
    },

    /** The style sheet that the windows show; empty without one. */
    sheet: (): string => [draft?.mod.css, inForce.mod.css].find((css) => css !== undefined && !stuck.has(css)) ?? "",
    /** The windows may be stuck under that style sheet. If the app ends meanwhile, its next start doesn't show it. */
    doubt: stuck.doubt,
    /** They are: it isn't shown until the person wants it. */
    setAside(css: string): void {
      stuck.add(css);
      changed();
    },
    /** The person wants to see what was set aside. */
    show(which: "current" | "draft"): void {
      stuck.forget((which === "draft" ? draft?.mod : inForce.mod)?.css ?? "");
      changed();
    },

    /** False when it is in force already, or there is no such version. */
    switchTo(target: "system" | number): boolean {
      if (target === "system") {
        if (!inForce.meta) return false;
        putInForce(EMPTY_MOD, EMPTY_MOD);
        decided({ outcome: "restored the system look", by: "the person", why: "" });
        return true;
      }
      const meta = versions.metaOf(target);
      if (!meta) return false;
      const stored = versions.look(target);
      const mod = stored ? modIn(stored) : EMPTY_MOD;
      if (!stored || isEmptyMod(mod)) throw new Refusal(UNREADABLE);
      putInForce(mod, stored, meta);
      decided({ outcome: "switched", by: meta.by, why: meta.why, n: target });
      return true;
    },

    /** False when there is no such version. An empty name is none. */
    rename(n: number, name: string): boolean {
      const label = nameIn(name);
      const renamed = versions.rename(n, label);
      if (inForce.meta?.n === n) {
        const meta = { ...inForce.meta, name: label };
        files.writeCurrent(withMeta(files.wholeCurrent() ?? inForce.mod, meta));
        inForce = { ...inForce, meta };
      } else if (!renamed) return false;
      changed();
      return true;
    },
    /** False for the one in force, or when there is no such version. */
    remove(n: number): boolean {
      if (n === inForce.meta?.n || !versions.remove(n)) return false;
      changed();
      return true;
    },
  };
}
