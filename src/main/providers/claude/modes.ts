// How Claude Code's agents come into each permission mode, and what the program calls it.
import { MODES, type ModeId } from "../../../shared/modes";
import type { HireMode, ProgramTraits } from "../../../shared/providers";

interface ClaudeMode {
  /** As the footer of its screen names it, without apostrophes. */
  shown: string;
  /** Whether a running program can be moved there, or only one that starts. With both, the first is tried first. */
  reached: { live?: true; relaunch?: true };
  /** How it is offered where agents are hired; its value is the program's word for a launch. */
  hire?: HireMode;
}

const TABLE: Record<ModeId, ClaudeMode> = {
  default: {
    shown: "manual",
    reached: { live: true },
    hire: {
      value: "manual",
      label: "Ask for everything",
      hint: "Every edit, command and fetch waits for your approval",
    },
  },
  acceptEdits: {
    shown: "accept edits",
    reached: { live: true },
    hire: { value: "acceptEdits", label: "Accept edits", hint: "File edits go through; commands still ask" },
  },
  plan: {
    shown: "plan",
    reached: { live: true },
    hire: { value: "plan", label: "Plan first", hint: "Reads and plans; asks before changing anything" },
  },
  auto: {
    shown: "auto",
    reached: { live: true, relaunch: true },
    hire: { value: "auto", label: "Auto", hint: "A classifier reviews each action instead of you" },
  },
  dontAsk: {
    shown: "dont ask",
    reached: { relaunch: true },
    hire: { value: "dontAsk", label: "Don't ask", hint: "Only pre-allowed tools run; the rest are denied" },
  },
  bypassPermissions: { shown: "bypass permissions", reached: {} },
};

const rows = MODES.map(({ id }) => ({ id, ...TABLE[id] }));

export const claudeModes: Pick<ProgramTraits, "modes" | "liveModes" | "relaunchModes" | "hireModes" | "autonomy"> = {
  modes: MODES,
  liveModes: rows.filter(({ reached }) => reached.live).map(({ id }) => id),
  relaunchModes: rows.filter(({ reached }) => reached.relaunch).map(({ id }) => id),
  hireModes: [
    { value: "", label: "Claude's default", hint: "Usually auto: a classifier approves safe actions" },
    ...rows.flatMap(({ hire }) => hire ?? []),
  ],
  autonomy: { ask: "default", edit: "acceptEdits", plan: "plan", full: "auto" },
};

const SHOWN = new RegExp(`[⏸⏵]+\\s*(${rows.map(({ shown }) => shown).join("|")})(?: mode)? on\\b`, "gi");

/** The mode that the footer names last. */
export function modeIn(footer: string): ModeId | null {
  const name = [...footer.replace(/['’]/g, "").matchAll(SHOWN)].at(-1)?.[1]?.toLowerCase();
  return rows.find(({ shown }) => shown === name)?.id ?? null;
}
