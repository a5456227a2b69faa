/*
 * Finds a label's colour by its name and draws the label as a chip. A name that the board doesn't
 * list gets the first preset, so a chip has a colour even then.
 */
import type { CSSProperties } from "react";
import type { TodoLabel } from "../../../shared/todos/board";
import { LABEL_PRESETS } from "../../../shared/todos/labels";
import { OutlineIcon } from "../../ui/Icons";
import "./labels.css";

/** A label's colour on the board. */
export const colorOf = (labels: readonly TodoLabel[] = [], name: string): string =>
  labels.find((label) => label.name === name)?.color ?? LABEL_PRESETS[0]!;

/**
 * Without onTakeOff there is no cross. Leave it out wherever the chip sits inside a button, as in
 * the menus, since buttons can't be nested.
 */
export const LabelChip = ({ name, color, onTakeOff }: { name: string; color: string; onTakeOff?(): void }) => (
  <span className="inline todo-label" style={{ "--label": color } as CSSProperties}>
    <span className="cut">{name}</span>
    {onTakeOff && (
      <button className="centred brightens" type="button" aria-label={`Take off ${name}`} onClick={onTakeOff}>
        <OutlineIcon name="cross" size={9} />
      </button>
    )}
  </span>
);
