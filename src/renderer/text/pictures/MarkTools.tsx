/*
 * Lays out the tools for marking up a picture: zoom, tool, colour, history, Close and Save. It
 * keeps no state of its own: pen, zoom and history come in as props, and each press goes out
 * through a callback. Zoom goes out as a factor, a pen choice as a whole new pen, and a history
 * press as the function to apply. Which buttons can be pressed follows from the same props.
 */
import { Button, MainButton, Segments } from "../../ui/Controls";
import { IconButton, OutlineIcon } from "../../ui/Icons";
import type { IconName } from "../../ui/icons";
import { keysOf } from "../../ui/shortcuts";
import { canRedo, canUndo, clear, redo, type Shape, type ShapeHistory, undo } from "./annotate";
import { CLOSEST_EDIT, ZOOM_STEP } from "./zoom";

/**
 * Taken from the marks themselves, so a tool's name is also the `kind` of the shape it makes.
 */
type Tool = Shape["kind"];

/**
 * The order here is the order of the buttons. Each `tool` must also be an icon's name, since the
 * button draws the icon called that. The type doesn't ask that every kind be listed.
 */
const TOOLS: readonly { tool: Tool & IconName; label: string }[] = [
  { tool: "pen", label: "Pen" },
  { tool: "line", label: "Line" },
  { tool: "arrow", label: "Arrow" },
  { tool: "rect", label: "Rectangle" },
  { tool: "ellipse", label: "Ellipse" },
  { tool: "text", label: "Text" },
  { tool: "hide", label: "Hide (black out an area)" },
];

/**
 * The first entry is also the colour of `FIRST_PEN`, so a new order changes what a person starts
 * with.
 */
const COLORS = [
  { color: "#d83a3a", label: "Red" },
  { color: "#3b7ddd", label: "Blue" },
  { color: "#4aa24a", label: "Green" },
  { color: "#14111c", label: "Black" },
  { color: "#ffffff", label: "White" },
] as const;

/** What the next mark is drawn with. */
export interface Pen {
  /**
   * With "text", `begin` makes no shape and a press opens a text box instead.
   */
  tool: Tool;
  /**
   * Kept while "hide" is chosen, though such a mark carries no colour, so the next tool draws in
   * it again.
   */
  color: string;
}

export const FIRST_PEN: Pen = { tool: "pen", color: COLORS[0].color };

interface MarkToolsProps {
  /**
   * Exactly 1 means fitted: the label and two of the buttons compare with `===`. `editZoom` gives
   * that value for anything below 1.02.
   */
  zoom: number;
  /** By 0 the picture fits again. */
  onZoom(factor: number): void;
  pen: Pen;
  /**
   * Gets a copy with one part changed, so a new tool keeps the colour and a new colour keeps the
   * tool.
   */
  onPen(pen: Pen): void;
  history: ShapeHistory;
  /**
   * Takes a change, not a finished history: `undo`, `redo` and `clear` are handed over as they
   * are, to be applied to the history the owner holds.
   */
  onHistory(change: (history: ShapeHistory) => ShapeHistory): void;
  /**
   * Holds back Save alone; closing and the tools don't depend on it.
   */
  saving: boolean;
  /** There is no picture to mark. */
  idle: boolean;
  onClose(): void;
  onSave(): void;
}

/** What a person marks a picture with. */
export function MarkTools(props: MarkToolsProps) {
  const { zoom, onZoom, pen, onPen, history, onHistory, saving, idle, onClose, onSave } = props;
  // A disabled fieldset switches off the form controls inside it. Close and Save stand outside, so
  // a person can leave even when there is no picture, while Save waits for at least one mark.
  return (
    <div className="across viewer-bar mark-tools" role="toolbar" aria-label="Picture tools">
      <fieldset disabled={idle}>
        <div className="viewer-zoom" role="group" aria-label="Zoom">
          <button
            type="button"
            className="btn quiet"
            aria-label="Zoom out"
            data-hint="Zoom out (−)"
            disabled={zoom === 1}
            onClick={() => onZoom(1 / ZOOM_STEP)}
          >
            −
          </button>
          <span aria-live="polite">{zoom === 1 ? "Fit" : `${Math.round(zoom * 100)}%`}</span>
          <button
            type="button"
            className="btn quiet"
            aria-label="Zoom in"
            data-hint="Zoom in (+)"
            disabled={zoom >= CLOSEST_EDIT}
            onClick={() => onZoom(ZOOM_STEP)}
          >
            +
          </button>
          <button
            type="button"
            className="btn quiet"
            aria-label="Fit to window"
            data-hint="Fit to window (0)"
            disabled={zoom === 1}
            onClick={() => onZoom(0)}
          >
            Fit
          </button>
        </div>
        <Segments
          label="Tool"
          value={pen.tool}
          choices={TOOLS.map(({ tool, label }) => ({
            value: tool,
            label: <OutlineIcon name={tool} size={18} />,
            name: label,
            hint: label,
          }))}
          onChange={(tool) => onPen({ ...pen, tool })}
        />
        <Segments
          label="Colour"
          className="mark-colors"
          value={pen.color}
          choices={COLORS.map(({ color, label }) => ({
            value: color,
            label: <i style={{ background: color }} />,
            name: label,
            hint: label,
          }))}
          onChange={(color) => onPen({ ...pen, color })}
        />
        <div className="mark-history">
          <IconButton
            icon="undo"
            label="Undo"
            tip={keysOf("undo")}
            disabled={!canUndo(history)}
            onClick={() => onHistory(undo)}
          />
          <IconButton
            icon="redo"
            label="Redo"
            tip={keysOf("redo")}
            disabled={!canRedo(history)}
            onClick={() => onHistory(redo)}
          />
          <IconButton
            icon="trash"
            label="Clear all marks"
            disabled={!history.done.length}
            onClick={() => onHistory(clear)}
          />
        </div>
      </fieldset>
      <span className="grow" />
      <Button onClick={onClose}>Close</Button>
      <MainButton disabled={saving || !history.done.length} onClick={onSave}>
        {saving ? "Saving…" : "Save"}
      </MainButton>
    </div>
  );
}
