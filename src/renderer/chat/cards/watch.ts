// What the answers to watching a command and to scheduling a wake-up say.

/** The watched task's id, empty when the answer names none, and for how many ms it is watched. */
export function monitorTask(text: string): { id: string; ms: number } {
  const id = /task\s+([\w-]+)/.exec(text)?.[1] ?? "";
  const [, count, unit] = /expires in (\d+)\s*([smh])\b/.exec(text) ?? [];
  if (count) return { id, ms: Number(count) * { s: 1000, m: 60_000, h: 3_600_000 }[unit as "s" | "m" | "h"] };
  return { id, ms: Number(/timeout\s+(\d+)\s*ms/.exec(text)?.[1] ?? 0) };
}

/** The id that a schedule was answered with, or empty. */
export function jobId(text: string): string {
  try {
    const answer = JSON.parse(text) as { id?: unknown; jobId?: unknown; job_id?: unknown } | null;
    const id = answer?.id ?? answer?.jobId ?? answer?.job_id;
    if (typeof id === "string" && id) return id;
  } catch {
    // Plain words.
  }
  return /\b(?:job(?:\s+id)?|id)\s*[:=]?\s*["']?([\w-]{4,})/i.exec(text)?.[1] ?? "";
}
