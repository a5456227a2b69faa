import { counted } from "../../shared/words";
import "./said.css";

const LAST = 5;

/** Where they don't fit, as in a narrow column. */
const toItsEnd = (lines: HTMLElement | null) => lines?.scrollTo(0, lines.scrollHeight);

/** Of what folds out, too, the last lines say most: there stand the file and what is wrong in it. */
const opened = (lines: HTMLElement) => {
  toItsEnd(lines);
  lines.scrollIntoView({ block: "nearest" });
};

/** What a program printed as it refused: its last lines say most, the others fold out. A line of ours may stand above. */
export function Said({ text }: { text: string }) {
  const lines = text.split("\n");
  if (lines.length === 1) return text;
  const lead = lines[0]!.endsWith(":") && lines.shift();
  const before = lines.splice(0, Math.max(0, lines.length - LAST));
  return (
    <div className="said">
      {lead && <p>{lead}</p>}
      {before.length > 0 && (
        <details onToggle={({ currentTarget }) => opened(currentTarget.querySelector("pre")!)}>
          <summary>{counted(before.length, "line")} before that</summary>
          <pre>{before.join("\n")}</pre>
        </details>
      )}
      <pre key={text} ref={toItsEnd}>
        {lines.join("\n")}
      </pre>
    </div>
  );
}
