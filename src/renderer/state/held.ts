// What the main process says agents wait on the person for, until it says that it has gone.
import { useMemo } from "react";
import { create } from "zustand";
import { useShallow } from "zustand/react/shallow";
import type { AskQuestion, PermissionCard, RemoteState, TerminalMenu } from "../../shared/events";
import type { AskKind } from "../../shared/waits";
import type { Need } from "./needs";
import { useWorld } from "./world";

interface Held {
  /** In the order they came. */
  cards: PermissionCard[];
  trusts: Record<string, string | undefined>;
  /** The program's own answers; present while its plan menu is open. */
  plans: Record<string, string[] | undefined>;
  questions: Record<string, readonly AskQuestion[] | undefined>;
  menus: Record<string, TerminalMenu | null>;
  remotes: Record<string, RemoteState>;
  /** One for each opening of a prompt, the same when it is sent again: half-made answers are kept by it. */
  sheets: Record<string, object | undefined>;
}

const nothing = (): Held => ({
  cards: [],
  trusts: {},
  plans: {},
  questions: {},
  menus: {},
  remotes: {},
  sheets: {},
});

export const useHeld = create<Held>(nothing);

/** Another window's resync sends every held card again: one card an id. */
export function holdCard(card: PermissionCard): void {
  useHeld.setState(({ cards }) => ({
    cards: cards.some((held) => held.id === card.id)
      ? cards.map((held) => (held.id === card.id ? card : held))
      : [...cards, card],
  }));
}

export function dropCard(id: string): void {
  useHeld.setState(({ cards }) => ({ cards: cards.filter((card) => card.id !== id) }));
}

/** The calls that wait for the person's word, by their names in the conversations. */
export function useAskedCalls(): ReadonlySet<string> {
  const ids = useHeld(useShallow(({ cards }) => cards.flatMap(({ toolUseId }) => toolUseId ?? [])));
  return useMemo(() => new Set(ids), [ids]);
}

type ByAgent = Exclude<keyof Held, "cards" | "sheets">;
const sheetKey = (what: ByAgent, agentId: string) => `${what} ${agentId}`;
const agentOf = (key: string) => key.slice(key.indexOf(" ") + 1);

export function hold<K extends ByAgent>(what: K, agentId: string, value: Held[K][string]): void {
  const key = sheetKey(what, agentId);
  useHeld.setState((held) => {
    const sheet = value ? (held.sheets[key] ?? {}) : undefined;
    return { [what]: { ...held[what], [agentId]: value }, sheets: { ...held.sheets, [key]: sheet } } as Partial<Held>;
  });
}

/** Tells when a prompt has gone that answers may have been begun for. */
export const onPromptGone = (listener: (agentId: string, sheet: object) => void): (() => void) =>
  useHeld.subscribe(({ sheets }, before) => {
    if (sheets === before.sheets) return;
    for (const [key, sheet] of Object.entries(before.sheets)) {
      if (sheet && sheets[key] !== sheet) listener(agentOf(key), sheet);
    }
  });

/** Of the prompts that the agent has open. */
export const sheetsOf = (agentId: string): object[] =>
  Object.entries(useHeld.getState().sheets).flatMap(([key, sheet]) => (sheet && agentOf(key) === agentId ? sheet : []));

export function dropHeld(): void {
  useHeld.setState(nothing());
}

/** Everything an agent waits on, the one to answer first ahead. */
function needsFrom(id: string, held: Held, plan: string): Need[] {
  const path = held.trusts[id];
  const options = held.plans[id];
  const questions = held.questions[id];
  const menu = held.menus[id];
  const cards = held.cards.filter(({ agentId }) => agentId === id);
  const sheet = (what: ByAgent) => held.sheets[sheetKey(what, id)];
  const needs: Record<AskKind, Need | Need[]> = {
    trust: path ? { kind: "trust", path } : [],
    permission: cards.map((request) => ({ kind: "permission", request })),
    plan: options ? { kind: "plan", text: plan, options, sheet: sheet("plans") } : [],
    question: questions?.length ? { kind: "question", questions, sheet: sheet("questions") } : [],
    menu: menu ? { kind: "menu", ...menu } : [],
  };
  return Object.values(needs).flat();
}

export function needsOf(id: string): Need[] {
  return needsFrom(id, useHeld.getState(), useWorld.getState().world.get(id)?.plan ?? "");
}

export function useNeeds(id: string): Need[] {
  const plan = useWorld(({ world }) => world.get(id)?.plan ?? "");
  const now = () => needsFrom(id, useHeld.getState(), plan);
  const facts = useHeld(useShallow(() => now().flatMap((need) => Object.values(need))));
  // biome-ignore lint/correctness/useExhaustiveDependencies: needs with the same facts stay the same
  return useMemo(now, [facts]);
}
