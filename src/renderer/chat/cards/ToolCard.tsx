import type { ToolRun } from "../row";
import type { ShowPicture } from "./pictures";

export interface ToolCardProps {
  run: ToolRun;
  /** The agent works: a call without a result is still going. */
  working: boolean;
  onImage: ShowPicture;
}

/** One tool call. */
export function ToolCard({ run }: ToolCardProps) {
  return (
    <details className="tc">
      <summary className="tc-line">{run.name}</summary>
      <pre>{run.result?.text}</pre>
    </details>
  );
}
