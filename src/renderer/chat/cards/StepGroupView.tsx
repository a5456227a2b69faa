import type { GroupRow } from "../row";
import type { ShowPicture } from "./pictures";
import { ToolCard } from "./ToolCard";

export interface StepGroupViewProps {
  group: GroupRow;
  /** The agent works, and this is the newest thing it did. */
  active: boolean;
  onImage: ShowPicture;
}

export function StepGroupView({ group, active, onImage }: StepGroupViewProps) {
  return (
    <details className="steps" open={active}>
      <summary>{group.steps.length} steps</summary>
      {group.steps.map((step) =>
        step.kind === "tool" ? <ToolCard key={step.id} run={step.run} working={active} onImage={onImage} /> : null,
      )}
    </details>
  );
}
