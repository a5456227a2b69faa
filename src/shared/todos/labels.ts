// The labels of a board: each name once, whatever its case.
import { trimmedText } from "../clean";
import { Refusal } from "../refusal";
import type { Todo, TodoBoard, TodoLabel } from "./board";
import { changeTodo } from "./find";

export const LABEL_MAX = 30;

/** The colours offered for labels; a label made without one takes them in this order. */
export const LABEL_PRESETS: readonly string[] = [
  ...["#6ad0e0", "#f2c230", "#c58af2", "#5f9e5f", "#ff8a8a", "#e8884a", "#5b8def", "#e06aa8"],
  ...["#9fdc9f", "#a4a2b8", "#d83a3a", "#8e5b34", "#3fb8af", "#b5d34a", "#7d6bdc", "#e4e4ee"],
];

export const isLabelColor = (color: string): boolean => /^#[0-9a-f]{6}$/i.test(color);

/**
 * Compares without regard to case, so "Bug" finds "bug"; what keeps names unique rests on this.
 */
const isCalled = (name: string) => (label: TodoLabel) => label.name.toLowerCase() === name.toLowerCase();

const labelOf = (board: TodoBoard, name: string): TodoLabel | undefined => board.labels?.find(isCalled(name));

function namedLabel(name: string): string {
  const label = trimmedText(name, LABEL_MAX);
  if (!label) throw new Refusal("A label needs a name.");
  return label;
}

function knownLabel(board: TodoBoard, name: string): TodoLabel {
  const label = labelOf(board, name);
  if (!label) throw new Refusal(`No label ${name}.`);
  return label;
}

/**
 * A name that is already there, in whatever case, gives back the same board, and the colour passed
 * is ignored.
 */
export function addLabel(board: TodoBoard, name: string, color = ""): TodoBoard {
  const label = namedLabel(name);
  if (labelOf(board, label)) return board;
  const labels = board.labels ?? [];
  // The count of labels picks the preset: with two labels the third colour is next, and after
  // sixteen it starts over. A colour that isn't #rrggbb also ends up here.
  const chosen = isLabelColor(color) ? color.toLowerCase() : LABEL_PRESETS[labels.length % LABEL_PRESETS.length]!;
  return { ...board, labels: [...labels, { name: label, color: chosen }] };
}

/**
 * Tasks hold labels by name, not by reference, so the board's entry and every task that carries
 * the old name must change together.
 */
export function renameLabel(board: TodoBoard, from: string, to: string): TodoBoard {
  const name = namedLabel(to);
  const old = knownLabel(board, from);
  const other = labelOf(board, name);
  // Finding the label itself is no clash, which lets "bug" become "Bug".
  if (other && other !== old) throw new Refusal(`A label called ${name} already exists.`);
  // Tasks without the label stay the same objects; `changesBetween` relies on that to skip them.
  const renamed = (todo: Todo): Todo =>
    todo.labels?.includes(old.name)
      ? { ...todo, labels: todo.labels.map((label) => (label === old.name ? name : label)) }
      : todo;
  return {
    ...board,
    labels: board.labels?.map((label) => (label === old ? { ...label, name } : label)),
    todos: board.todos.map(renamed),
  };
}

export function recolorLabel(board: TodoBoard, name: string, color: string): TodoBoard {
  const old = knownLabel(board, name);
  if (!isLabelColor(color)) throw new Refusal(`${color} is not a colour: use #rrggbb.`);
  const recolored = { ...old, color: color.toLowerCase() };
  return { ...board, labels: board.labels?.map((label) => (label === old ? recolored : label)) };
}

/**
 * A label that isn't there is no error here, unlike in `renameLabel` and `recolorLabel`.
 */
export function removeLabel(board: TodoBoard, name: string): TodoBoard {
  const old = labelOf(board, name);
  if (!old) return board;
  const without = (todo: Todo): Todo =>
    todo.labels?.includes(old.name)
      ? labelled(
          todo,
          todo.labels.filter((label) => label !== old.name),
        )
      : todo;
  return { ...board, labels: board.labels?.filter((label) => label !== old), todos: board.todos.map(without) };
}

/** A label that the board doesn't have is made. */
export function setLabels(board: TodoBoard, id: string, names: readonly string[]): TodoBoard {
  // Labels are made one after another, each on the board the last one left, so new ones get
  // successive preset colours. A blank name throws, and the board passed in stays as it was.
  const next = names.reduce((made, name) => addLabel(made, name), board);
  // Takes the board's own spelling: if it has "Bug", then "bug" and "BUG" both become "Bug", and
  // the Set below keeps one.
  const known = names.map((name) => knownLabel(next, namedLabel(name)).name);
  return changeTodo(next, id, (todo) => labelled(todo, [...new Set(known)]));
}

/**
 * With no labels left the field is dropped rather than stored as an empty array.
 */
const labelled = ({ labels: _, ...todo }: Todo, labels: string[]): Todo =>
  labels.length > 0 ? { ...todo, labels } : todo;
