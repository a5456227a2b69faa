// Tasks named in drawn texts: each becomes a mark that shows how the task stands and opens it.

import { type TodoBrief, todoBrief, useTodos } from "../../state/todos";
import { listen, together } from "../../ui/together";
import { findTodoRefs } from "./refs";
import "./todos.css";

const NEVER_IN = "pre, code, a, button, textarea, input, .md-block";

/** What each mark shows: a new board draws again only those whose task changed. */
const painted = new WeakMap<Element, TodoBrief | null>();

function part(tag: string, text: string, className = ""): HTMLElement {
  const element = document.createElement(tag);
  element.textContent = text;
  if (className) element.className = className;
  return element;
}

/** Fills a mark with what the board says of its task. */
export function paintTodoRef(mark: HTMLElement): void {
  const id = mark.dataset.todo!;
  const brief = todoBrief(id);
  painted.set(mark, brief ?? null);
  const state = part("i", "", `todo-state ${brief?.state ?? "gone"}`);
  const parts: (HTMLElement | string)[] = [state];
  if (brief?.parent) {
    const umbrella = part("span", `todo#${brief.parent}`, "todo-up");
    umbrella.dataset.todo = brief.parent;
    umbrella.setAttribute("role", "link");
    umbrella.tabIndex = 0;
    umbrella.title = `Open todo#${brief.parent}, the task this is part of`;
    parts.push(umbrella, "›");
  }
  parts.push(part("b", `todo#${id}`));
  if (mark.dataset.bare === undefined) parts.push(part("em", brief?.title ?? "not found"));
  // The blanks are only read aloud.
  mark.replaceChildren(...parts.flatMap((one) => [one, " "]));
  mark.title = brief
    ? `todo#${id}: ${brief.title}. Click to open it in the Todos window.`
    : `todo#${id} is not on this project's board.`;
}

function makeMark(id: string): HTMLElement {
  const mark = document.createElement("button");
  mark.type = "button";
  mark.className = "lifts brightens todo-ref";
  mark.dataset.todo = id;
  paintTodoRef(mark);
  return mark;
}

/** Turns the tasks that a drawn text names into marks; those that are there already stay. */
export function linkifyTodos(box: Element): void {
  const walker = document.createTreeWalker(box, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    // Most texts name none, and to look for it is quick.
    if (node.data.includes("#") && !node.parentElement?.closest(NEVER_IN)) texts.push(node);
  }
  for (const text of texts) {
    // From the last to the first, so that the places of the others still hold.
    for (const { id, start, end } of findTodoRefs(text.data).reverse()) {
      const written = text.splitText(start);
      written.splitText(end - start);
      written.replaceWith(makeMark(id));
    }
  }
}

/** Keeps all marks of the page true, and hears the clicks on them. What it returns stops that. */
export function followTodoRefs(onOpen: (id: string) => void): () => void {
  const marks = document.getElementsByClassName("todo-ref") as HTMLCollectionOf<HTMLElement>;
  const onClick = (event: Event) => {
    // The number of the task that this one is a part of stands inside its mark.
    const id = (event.target as Element).closest<HTMLElement>("[data-todo]")?.dataset.todo;
    if (id === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    onOpen(id);
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key === "Enter" && (event.target as Element).matches("[role=link][data-todo]")) onClick(event);
  };
  const stop = useTodos.subscribe(({ byId }, before) => {
    if (byId === before.byId) return;
    for (const mark of [...marks])
      if (painted.get(mark) !== (todoBrief(mark.dataset.todo!) ?? null)) paintTodoRef(mark);
  });
  return together(stop, listen(document, "click", onClick, true), listen(document, "keydown", onKey, true));
}
