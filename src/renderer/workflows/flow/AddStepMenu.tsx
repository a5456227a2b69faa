/*
 * Offers the kinds of step that can be added, from a button that names no place and from a plus on
 * the arrow between two steps. Both show the same list; a pick closes the menu and then tells the
 * host which kind it was, with the place when it came from an arrow. No step is made here: that is
 * up to the callbacks.
 */
import { BaseEdge, EdgeLabelRenderer, type EdgeProps, getStraightPath } from "@xyflow/react";
import { OFFERED, type StepKind } from "../../../shared/workflows/definition";
import { PixelIcon } from "../../pixel/PixelIcon";
import { MenuItem } from "../../ui/Controls";
import { DropMenu } from "../../ui/Popup";
import { DoerIcon } from "./DoerIcon";
import { whoOf } from "./stepEdit";
import { DOES, type Insert, KIND_LABEL } from "./stepWords";

/** The kinds that a new step can take. */
const Kinds = ({ onPick }: { onPick(kind: StepKind): void }) =>
  OFFERED.map((kind) => (
    <MenuItem key={kind} className="menu-item kind" onClick={() => onPick(kind)}>
      <DoerIcon doer={whoOf(kind)} />
      <span>
        <strong>{KIND_LABEL[kind]}</strong>
        <small>{DOES[kind]}</small>
      </span>
    </MenuItem>
  ));

export const AddStepMenu = ({ onAdd }: { onAdd(kind: StepKind): void }) => (
  <DropMenu
    label="Add a step"
    className="btn small"
    button={
      <>
        <PixelIcon name="plus" scale={1} /> <span className="add-words">Add a step</span>
      </>
    }
  >
    {(close) => (
      <Kinds
        onPick={(kind) => {
          close();
          onAdd(kind);
        }}
      />
    )}
  </DropMenu>
);

/** An arrow between two steps, with a place to add one there. */
export function InsertEdge({ sourceX, sourceY, targetX, targetY, markerEnd, style, data }: EdgeProps) {
  // x and y are the middle of the line: from (0, 100) to (0, 156) the plus is centred at (0, 128).
  const [path, x, y] = getStraightPath({ sourceX, sourceY, targetX, targetY });
  // The chart doesn't check an edge's data, so whoever makes an edge of this type has to put both
  // in.
  const { at, insert } = data as { at: number; insert: Insert };
  return (
    <>
      <BaseEdge path={path} markerEnd={markerEnd} style={style} />
      <EdgeLabelRenderer>
        <div
          className="insert-step nodrag nopan"
          style={{ transform: `translate(-50%, -50%) translate(${x}px, ${y}px)` }}
        >
          <DropMenu label={`Add a step after step ${at}`} hint="Add a step here" className="plus" button="+">
            {(close) => (
              <Kinds
                onPick={(kind) => {
                  close();
                  // The number in the label is the one handed on: "after step 2" calls insert(2,
                  // kind).
                  insert(at, kind);
                }}
              />
            )}
          </DropMenu>
        </div>
      </EdgeLabelRenderer>
    </>
  );
}
