import type { ContextMenu, EditCommand, PageView } from "../../desktop";
import type { PageAsks, Point } from "../../shared/asks";

/** A window's page, which draws menus and dialogs for the main process. */
export interface AskablePage {
  ask(channel: string, ...args: unknown[]): Promise<unknown>;
}

/** Undefined when the page goes away before it answers. */
export function askPage<C extends keyof PageAsks>(page: AskablePage, channel: C, ...args: Parameters<PageAsks[C]>) {
  return page.ask(channel, ...args) as Promise<ReturnType<PageAsks[C]> | undefined>;
}

/** An entry of a menu and what it does, unless it is off; null is a separator. */
export type MenuItem = { label: string; off?: boolean; act(): unknown } | null;

/** Shows a menu in the page, where the pointer is when no place is given, and does what the person chooses. */
export async function popUpMenu(page: AskablePage, items: MenuItem[], at?: Point): Promise<void> {
  if (items.length === 0) return;
  const chosen = await askPage(
    page,
    "pop-up-menu",
    items.map((item) => (item?.off ? { off: item.label } : (item?.label ?? null))),
    at,
  );
  await items[chosen ?? -1]?.act();
}

const EDIT_GROUPS: [EditCommand, string][][] = [
  [
    ["undo", "Undo"],
    ["redo", "Redo"],
  ],
  [
    ["cut", "Cut"],
    ["copy", "Copy"],
    ["paste", "Paste"],
  ],
  [["selectAll", "Select All"]],
];

interface RightClickDeps {
  copyText(text: string): unknown;
  /** The entry that shows the page's own file in its folder, for a page that is a local file. */
  reveal?: MenuItem;
}

/** What a right click offers: it depends on what lies under the pointer. */
export function contextItems(
  at: ContextMenu,
  page: Pick<PageView, "edit" | "copyImageAt">,
  { copyText, reveal }: RightClickDeps,
): MenuItem[] {
  const items: MenuItem[] = [];
  const add = (group: MenuItem[]) => {
    if (items.length && group.length) items.push(null);
    items.push(...group);
  };
  const edit = (command: EditCommand, label: string) => ({ label, act: () => page.edit(command) });

  if (at.link) items.push({ label: "Copy Link", act: () => copyText(at.link) });
  if (at.image) items.push({ label: "Copy Image", act: () => page.copyImageAt(at.x, at.y) });
  if (at.editable) {
    for (const group of EDIT_GROUPS) {
      add(group.filter(([command]) => at.can[command]).map(([command, label]) => edit(command, label)));
    }
  } else if (at.selection.trim()) {
    add([edit("copy", "Copy")]);
    add([edit("selectAll", "Select All")]);
  }
  if (!reveal) return items;
  return items.length ? [reveal, null, ...items] : [reveal];
}

/** The right-click menu of the app's pages and of the web pages in them, drawn by the window's own page. */
export function rightClickMenu(deps: {
  copyText(text: string): unknown;
  showInFolder(path: string): unknown;
  /** The local file behind a page's address. */
  pathOf(address: string): string | undefined;
}) {
  return (window: AskablePage, page: Pick<PageView, "edit" | "copyImageAt">, at: ContextMenu): void => {
    const path = deps.pathOf(at.pageUrl);
    const reveal = path === undefined ? undefined : revealItem(path, deps.showInFolder);
    const items = contextItems(at, page, { copyText: deps.copyText, reveal });
    popUpMenu(window, items, at).catch((error) => console.error("menu:", error));
  };
}

export const revealItem = (path: string, show: (path: string) => unknown): MenuItem => ({
  label: process.platform === "darwin" ? "Reveal in Finder" : "Show in Folder",
  act: () => show(path),
});
