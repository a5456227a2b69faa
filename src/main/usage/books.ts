// The ledger's entries added up by day, and by who spent what for whom. Only these sums are kept, not the entries.

import { modelLabel } from "../../shared/models";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { HOUR, midnight } from "../../shared/times";
import { type Dimension, type Figures, noFigures, type Spender } from "../../shared/usage/reports";
import type { LedgerAgent, LedgerEvent } from "../agents/doing/ledger";

/** Work is no model's. */
export type Who = Record<Exclude<Dimension, "model">, Spender> & { model?: Spender };

export interface Stretch {
  agent: Spender;
  at: number;
  ms: number;
}

interface Day {
  total: Figures;
  /** By the hour that the clock showed. */
  hours: Figures[];
  by: Map<Who, Figures>;
  longest?: Stretch;
}

interface Allowance {
  provider: string;
  account: string;
  group: string;
  kind: string;
  /** The highest share used on each day, by the day's midnight. */
  peaks: Map<number, number>;
}

export type Books = ReturnType<typeof createBooks>;

type Counted = Exclude<LedgerEvent, { k: "limit" }>;

function count(to: Figures, event: Counted, workMs: number): void {
  if (event.k === "work") {
    to.workMs += workMs;
  } else if (event.k === "cost") {
    to.usd += event.usd;
    if (event.est) to.estimated += event.usd;
  } else {
    to.tokens.input += event.input;
    to.tokens.output += event.output;
    if (event.k === "tokens") return;
    to.tokens.cacheRead += event.cacheRead ?? 0;
    to.tokens.cacheWrite += event.cacheWrite ?? 0;
    to.requests += 1;
  }
}

/** Tells who is who: the same one is always the same object. */
function createDirectory() {
  const spenders = new Map<string, Spender>();
  const all = new Map<string, Who>();

  function spender(dimension: Dimension, key: string, known: Omit<Spender, "key">): Spender {
    const id = `${dimension}\n${key}`;
    const found = spenders.get(id) ?? { key, name: "" };
    spenders.set(id, found);
    return Object.assign(found, known);
  }

  return (event: LedgerAgent, model: string | undefined, until: number): Who => {
    const { agent, project, provider = DEFAULT_PROVIDER, name, account = "" } = event;
    const id = `${agent}\n${model}\n${account}\n${name}\n${project}\n${provider}`;
    const known = all.get(id);
    if (known) {
      // It may have had another name in between.
      known.agent.name = name;
      known.agent.until = until;
      return known;
    }
    const label = model && modelLabel(model);
    const who: Who = {
      provider: spender("provider", provider, { name: provider }),
      account: spender("account", `${provider}/${account}`, { name: account, provider }),
      project: spender("project", project, { name: project }),
      agent: spender("agent", agent, { name, provider, project, until }),
      ...(label && { model: spender("model", label, { name: label }) }),
    };
    all.set(id, who);
    return who;
  };
}

export function createBooks() {
  const days = new Map<number, Day>();
  const allowances = new Map<string, Allowance>();
  const whoIs = createDirectory();
  let first = Number.POSITIVE_INFINITY;
  /** The hour of the last entry: the next one mostly falls into it, and asking the calendar takes long. */
  let last = { from: 0, to: 0, day: 0, hour: 0 };

  function hourAt(t: number) {
    if (t >= last.from && t < last.to) return last;
    const time = new Date(t);
    const from = t - ((time.getMinutes() * 60 + time.getSeconds()) * 1000 + time.getMilliseconds());
    last = { from, to: from + HOUR, day: midnight(t), hour: time.getHours() };
    return last;
  }

  function dayAt(at: number): Day {
    let day = days.get(at);
    if (!day) {
      day = { total: noFigures(), hours: Array.from({ length: 24 }, noFigures), by: new Map() };
      days.set(at, day);
    }
    return day;
  }

  function enter(event: Counted, who: Who, t: number, workMs = 0) {
    const { day: at, hour } = hourAt(t);
    const day = dayAt(at);
    let own = day.by.get(who);
    if (!own) {
      own = noFigures();
      day.by.set(who, own);
    }
    count(own, event, workMs);
    count(day.total, event, workMs);
    count(day.hours[hour]!, event, workMs);
  }

  /** Each hour gets its part of a stretch of work. */
  function enterWork(event: Extract<LedgerEvent, { k: "work" }>) {
    const { t, ms } = event;
    const who = whoIs(event, undefined, t + ms);
    for (let from = t; from < t + ms; from = hourAt(from).to) {
      enter(event, who, from, Math.min(t + ms, hourAt(from).to) - from);
    }
    const day = dayAt(midnight(t));
    if (ms > (day.longest?.ms ?? 0)) day.longest = { agent: who.agent, at: t, ms };
  }

  function enterAllowance({ t, provider, account = "", group, kind, usedPct }: Extract<LedgerEvent, { k: "limit" }>) {
    const id = [provider, account, group, kind].join("\n");
    const allowance = allowances.get(id) ?? { provider, account, group, kind, peaks: new Map() };
    allowances.set(id, allowance);
    const { day } = hourAt(t);
    allowance.peaks.set(day, Math.max(usedPct, allowance.peaks.get(day) ?? 0));
  }

  return {
    add(event: LedgerEvent) {
      if (event.t < first) first = event.t;
      if (event.k === "limit") enterAllowance(event);
      else if (event.k === "work") enterWork(event);
      else enter(event, whoIs(event, event.model, event.t), event.t);
    },
    /** The first moment that it knows of. */
    since: () => (first === Number.POSITIVE_INFINITY ? null : first),
    /** A day by its midnight. */
    day: (at: number) => days.get(at),
    allowances: () => allowances.values(),
  };
}
