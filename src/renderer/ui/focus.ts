/** What has the keyboard, also behind a wall: the page itself names only the wall. */
export function focusedElement(): Element | null {
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}

/** Whether the keyboard is in the view's tile of the grid, or with what the tiles are laid out with. */
export const isKeyboardBeside = (view: Element): boolean =>
  document.activeElement?.closest("[data-tile], .grid-area")?.contains(view) === true;

/** What matches inside an element, also behind the walls in it. */
export const findAll = (inside: ParentNode, selector: string): HTMLElement[] => [
  ...inside.querySelectorAll<HTMLElement>(selector),
  ...[...inside.querySelectorAll(".wall-host")].flatMap(({ shadowRoot }) => findAll(shadowRoot!, selector)),
];

/** As a `ref`: what is new there, or takes over from another one, is in sight. */
export const intoSight = (element: Element | null): void => element?.scrollIntoView({ block: "nearest" });
