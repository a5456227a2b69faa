// What a diagram adds to a message.

const NAMED = 3;

export function diagramContext(source: string, picked: readonly string[]): { label: string; text: string } {
  // Trimming comes before the set, so "API", " Queue ", "API" and "" leave just API and Queue.
  const names = [...new Set(picked.map((name) => name.trim()).filter(Boolean))];
  // Five names give 2 more; with three or fewer this is zero or negative and the label ends
  // without a count. The text below still lists them all.
  const more = names.length - NAMED;
  const shown = names.slice(0, NAMED).join(", ");
  const label = names.length ? `diagram, picked ${shown}${more > 0 ? ` and ${more} more` : ""}` : "diagram";
  const numbered = names.some((name) => /^message \d+:/.test(name));
  const about = names.length
    ? `I picked these boxes in the diagram (the words written on them): ${names.join(", ")}. Arrows cannot be picked, so my question is about these boxes and how they connect in the diagram below.${
        numbered
          ? " The message numbers count the arrows from the top of the diagram, in the order they are written below."
          : ""
      }\n\n`
    : "";
  // Backticks inside the source would end a fence of backticks early.
  const fence = source.includes("```") ? "~~~" : "```";
  return { label, text: `${about}The diagram (Mermaid):\n${fence}mermaid\n${source.trim()}\n${fence}` };
}
