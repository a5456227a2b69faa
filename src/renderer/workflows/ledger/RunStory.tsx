/*
 * Tells a run's events as a list, each with the time since the start. RunStory first drops what
 * the filters exclude and then folds long rows of commits, so a row is either one event, drawn by
 * Line, or several commits, drawn by CommitRow.
 */
import { formatDuration } from "../../../shared/times";
import { counted } from "../../../shared/words";
import { isHeld, whyFailed } from "../../../shared/workflows/trouble";
import type { StoryLine } from "../../state/runs/story";

/**
 * RunSide counts with this same test, so the number on its button agrees with the lines that the
 * filter keeps.
 */
export const isTrouble = ({ kind }: StoryLine): boolean => kind === "bad" || kind === "trouble";

/** So many commits in a row are told in one line. */
const FOLD = 3;

/** The lines one by one, and long rows of commits together. */
function folded(lines: readonly StoryLine[]): StoryLine[][] {
  const rows: StoryLine[][] = [];
  for (const line of lines) {
    const last = rows.at(-1);
    // Looking at the first line of the last row is enough, because only commits are ever added to
    // a row; any other event stands alone and ends it.
    if (line.commit && last?.[0]?.commit) last.push(line);
    else rows.push([line]);
  }
  // Rows below FOLD are split up again: two commits in a row become two single lines, three stay
  // together as one.
  return rows.flatMap((row) => (row.length < FOLD ? row.map((line) => [line]) : [row]));
}

const timeOf = ({ at }: StoryLine) => (at === 0 ? "start" : `+${formatDuration(at)}`);

interface RunStoryProps {
  story: readonly StoryLine[];
  onlyTrouble: boolean;
  /** The name of the one step to tell of. */
  step?: string;
}

/** What happened in a run, from its beginning. */
export function RunStory({ story, onlyTrouble, step }: RunStoryProps) {
  // The filter comes before the folding, so commits that had other events between them can become
  // neighbours and be told as one row.
  const kept = story.filter((line) => (!onlyTrouble || isTrouble(line)) && (!step || line.step === step));
  return (
    <ol className="text-s run-story">
      {folded(kept).map((row, at) => {
        // No row is ever empty, which the cast relies on; a folded row shows the time of its first
        // commit.
        const [line] = row as [StoryLine];
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a story only grows at its end
          <li key={at} className={row.length > 1 ? "ok" : line.kind}>
            <time className="num text-quiet unwrapped">{timeOf(line)}</time>
            <i className="dot" />
            <div>{row.length > 1 ? <CommitRow commits={row} /> : <Line {...line} />}</div>
          </li>
        );
      })}
    </ol>
  );
}

function Line({ text, step, sub, fail }: StoryLine) {
  // The step's tag is left out when the text already contains its name.
  return (
    <>
      <strong className="medium breaks">{text}</strong>
      {step && !text.includes(step) && <span className="tag">{step}</span>}
      {sub && <span className="faint"> · {sub}</span>}
      {fail && (
        <details>
          <summary>
            {!isHeld(fail) && <span className={`tag label-${fail.label}`}>{fail.label}</span>}{" "}
            {whyFailed(fail.error) ?? "it failed"}
          </summary>
          <pre className="printed">
            {fail.command}
            {"\n\n"}
            {fail.error}
          </pre>
        </details>
      )}
    </>
  );
}

function CommitRow({ commits }: { commits: readonly StoryLine[] }) {
  // One flagged commit is enough to change the words for the whole row.
  const outside = commits.some(({ commit }) => commit?.flagged);
  return (
    <details>
      <summary>
        <strong className="medium breaks">{counted(commits.length, "commit")}</strong>
        <span className="faint"> · {outside ? "some with no open task" : "each tied to a task"}</span>
      </summary>
      {commits.map(({ at, text }) => (
        <p key={`${at} ${text}`}>{text.replace(/^Commit /, "")}</p>
      ))}
    </details>
  );
}
