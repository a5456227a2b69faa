import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

const root = new URL("./", import.meta.url);
const files = (readdirSync(root, { recursive: true }) as string[]).filter((path) => !path.includes(".test."));
const read = (path: string) => readFileSync(new URL(path, root), "utf8");
const folder = (path: string) => path.split("/")[0]!;

/** The classes that a sheet styles wherever they stand. */
function bareClasses(sheet: string): string[] {
  const rules = sheet.replace(/\/\*.*?\*\//gs, "").replace(/@[a-z-]+[^{;]*[{;]/g, "");
  return [...rules.matchAll(/([^{}]+)\{/g)]
    .flatMap(([, selectors]) => selectors!.split(/,(?![^(]*\))/))
    .flatMap((selector) => /^\.([\w-]+)(?::[\w-]+)*$/.exec(selector.trim())?.[1] ?? []);
}

/** The classes that a view sets. */
const usedClasses = (view: string) =>
  [...view.matchAll(/className=(?:"([^"]*)"|\{`([^`]*)`\})/g)].flatMap(([, plain, made]) =>
    (plain ?? made ?? "").split(/[^\w-]+/),
  );

// All sheets end up in one page, in an order that changes with what loads late.
test("no view's sheet reaches into the views of another folder", () => {
  const users = new Map<string, Set<string>>();
  for (const path of files.filter((path) => path.endsWith(".tsx")))
    for (const name of usedClasses(read(path))) users.set(name, (users.get(name) ?? new Set()).add(folder(path)));

  // The parts of a flow chart have such names from their library.
  for (const name of ["source", "target", "selected", "selectable", "draggable", "dragging", "connectable", "animated"])
    users.set(name, (users.get(name) ?? new Set()).add("@xyflow"));

  const reaching = files
    .filter((path) => path.endsWith(".css") && folder(path) !== "ui")
    .flatMap((path) =>
      bareClasses(read(path))
        .filter((name) => [...(users.get(name) ?? [])].some((user) => user !== folder(path)))
        .map((name) => `${path} .${name}`),
    );
  expect(reaching).toEqual([]);
});
