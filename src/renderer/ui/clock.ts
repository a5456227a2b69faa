// Clocks that rest while nobody looks.

interface Rule {
  away(): boolean;
  /** What tells that the person may be back. */
  events: readonly string[];
}

/** Away while the window is hidden or another program is in front. */
export const whileInFront: Rule = {
  away: () => document.hidden || !document.hasFocus(),
  events: ["visibilitychange", "focus"],
};

/** Away only while the window is hidden. */
export const whileShown: Rule = { away: () => document.hidden, events: ["visibilitychange"] };

/** Calls `tick` every `ms` while the person is there, and at once when they come back; returns what stops it. */
export function startClock(tick: () => void, rule: Rule = whileInFront, ms = 1000): () => void {
  const look = () => {
    if (!rule.away()) tick();
  };
  const timer = setInterval(look, ms);
  // Both reach the window: focus there, a change of visibility from the document.
  for (const event of rule.events) window.addEventListener(event, look);
  return () => {
    clearInterval(timer);
    for (const event of rule.events) window.removeEventListener(event, look);
  };
}
