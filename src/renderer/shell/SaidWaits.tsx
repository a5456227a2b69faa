import { useEffect, useRef, useState } from "react";
import { type Wait, waitWord } from "../../shared/waits";
import { agentOf } from "../state/agents";
import { needsOf } from "../state/held";
import { needWord, needWords } from "../state/needs";
import { useWaits } from "../state/waits";
import { useWorkflows } from "../state/workflows";

/** What it is about comes a moment after the news that it waits. */
const SETTLE_MS = 400;

/** Who asks, for what, and what it says. */
function sentencesOf(waits: readonly Wait[]): string[] {
  const { runs } = useWorkflows.getState();
  const ids = [...new Set(waits.map(({ agentId }) => agentId))];
  return ids.flatMap((id) => {
    const name = agentOf(id)?.name ?? "An agent";
    const tasks = waits.filter(({ agentId, run }) => agentId === id && run !== undefined);
    return [
      ...needsOf(id).map((need) => `${name} waits for you, ${needWord(need)}: ${needWords(need)}`),
      ...tasks.map(({ kind, run }) => {
        const title = runs.find((one) => one.id === run)?.title ?? "";
        return `${name} waits for you, ${waitWord(kind)}: ${title}`;
      }),
    ];
  });
}

/** Tells those who hear the window when an agent asks. */
export function SaidWaits() {
  const waits = useWaits();
  const told = useRef<readonly string[]>([]);
  const [words, say] = useState("");
  useEffect(() => {
    const timer = setTimeout(() => {
      const now = sentencesOf(waits);
      const news = now.filter((sentence) => !told.current.includes(sentence));
      const isOver = told.current.some((sentence) => !now.includes(sentence));
      told.current = now;
      // What is over isn't to be read any more, and is heard again when it comes again.
      if (news.length || isOver) say(news.join("\n"));
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [waits]);
  return (
    <p className="sr" role="status" aria-label="Who waits for you">
      {words}
    </p>
  );
}
