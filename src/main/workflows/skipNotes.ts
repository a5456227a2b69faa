// The person often skips several steps in a row; the agent hears of them in one note.

export interface Skips {
  /** The names of the steps, in the order they were skipped. */
  names: string[];
  /** What the person wrote with them. */
  note: string;
}

export function skipHold(told: (runId: string, skips: Skips) => void, ms: number) {
  const held = new Map<string, Skips & { timer: NodeJS.Timeout }>();
  function tell(runId: string): void {
    const { timer, ...skips } = held.get(runId)!;
    clearTimeout(timer);
    held.delete(runId);
    told(runId, skips);
  }
  return {
    skipped(runId: string, name: string, note = ""): void {
      const before = held.get(runId);
      clearTimeout(before?.timer);
      held.set(runId, {
        names: [...(before?.names ?? []), name],
        note: [before?.note, note].filter(Boolean).join(" · "),
        timer: setTimeout(() => tell(runId), ms),
      });
    },
    /** Whatever may follow: the app ends. */
    tellAll: () => [...held.keys()].forEach(tell),
  };
}
