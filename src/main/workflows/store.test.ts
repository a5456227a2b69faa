/*
 * Runs the store on real files in a temporary folder. Before each test a new store gets a global
 * folder and a project side by side under one root, neither of them created yet. The helper write
 * puts files on disk past the store, as an edit by hand would, and listed boils the entries down
 * to short strings, so that a test can compare the whole list at once. The rest calls the store's
 * own methods and then looks at the entry returned, the folder or the bytes of the file.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { tempFolder } from "./fixture";
import { createStore, type WorkflowStore } from "./store";

let root: string;
let store: WorkflowStore;
let project: string;
beforeEach(() => {
  root = tempFolder();
  project = join(root, "project");
  store = createStore(join(root, "home", "workflows"));
});

/**
 * A small valid definition, in compact JSON. The store writes indented JSON with a line break at
 * the end, so a file that still equals this text was not written by the store.
 */
const text = (id: string, name = id) =>
  JSON.stringify({ version: 1, id, name, steps: [{ id: "a", kind: "check", run: "x", gate: "pass" }] });
/**
 * The file is called after name, while content may hold another id or no workflow at all; that is
 * how the broken entries are made.
 */
function write(place: "global" | "project", name: string, content = text(name)) {
  const file = join(store.dirFor(project, place), `${name}.json`);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}
/**
 * Absent parts drop out: "bug project global" is the project's own file in use, with a global one
 * of the same id behind it.
 */
const listed = () =>
  store
    .list(project)
    .map(({ id, scope, overrides, problems }) =>
      [id, scope, overrides, problems && "broken"].filter(Boolean).join(" "),
    );

test("a project's workflows: its own before those for all, Standard first, what is broken last", () => {
  expect(listed()).toEqual(["standard built-in"]);
  // The order goes by name, not by id: "A name" puts zebra before bug.
  write("global", "zebra", text("zebra", "A name"));
  write("global", "bug");
  write("project", "bug", text("bug", "Bug here"));
  write("project", "review", text("code-review"));
  // One byte over the limit of 100,000. The next file has exactly that size and still counts, as
  // blanks after JSON do no harm.
  write("global", "huge", " ".repeat(100_001));
  write("global", "edge", text("edge").padEnd(100_000));
  write("project", "standard", "{}");
  // A folder passes the filter on ".json" but is no file, so it gives no entry, not even a broken
  // one.
  mkdirSync(join(store.dirFor(project, "global"), "folder.json"));
  expect(listed()).toEqual([
    "standard built-in",
    "zebra global",
    "bug project global",
    "edge global",
    "huge global broken",
    "review project broken",
    "standard project broken",
  ]);
  const [huge, review] = store.list(project).slice(4);
  expect(huge).toMatchObject({ problems: ["The file is larger than 100 KB."] });
  // Size is checked before the file is read, so there is no text to hash.
  expect(huge).not.toHaveProperty("hash");
  expect(review?.problems).toEqual([
    'The id "code-review" does not match the file name "review.json". Rename the file or the id.',
  ]);
  // A valid file takes the place of the built-in workflow; the project's broken one, "{}", neither
  // did that nor hides this one.
  write("global", "standard");
  expect(listed()[0]).toBe("standard global built-in");
});

test("a copy gets an id that is free and valid", () => {
  // Cut after 33 characters, this one would end with a dash.
  const long = `${"a".repeat(32)}-${"b".repeat(7)}`;
  write("global", long, text(long, "n".repeat(60)));
  // Eleven copies take the number to two digits, so the ending grows from "-copy" to "-copy-11"
  // and must still give a valid id.
  const copies = Array.from({ length: 11 }, () => store.duplicate(project, long, "project"));
  expect(copies.filter(({ problems }) => problems)).toEqual([]);
  expect(copies.map(({ id }) => id).slice(0, 2)).toEqual([`${"a".repeat(32)}-copy`, `${"a".repeat(32)}-copy-2`]);
  // 53 characters and the 7 of " (copy)" make 60, the longest name that rename takes.
  expect(copies[0]?.workflow?.name).toBe(`${"n".repeat(53)} (copy)`);
  expect(() => store.duplicate(project, "../x", "global")).toThrow("Not a valid workflow id.");
  expect(() => store.duplicate(undefined, long, "project")).toThrow("Open a project first.");
});

test("a workflow is taken over from another project under its own id, if that is free", () => {
  const other = join(root, "other");
  for (const id of ["bug", "standard"]) {
    mkdirSync(store.dirFor(other, "project"), { recursive: true });
    writeFileSync(join(store.dirFor(other, "project"), `${id}.json`), text(id));
  }
  write("global", "mine");
  const take = (id: string) => store.importFrom(other, id, project, "project").id;
  // The calls run in this order: the first bug finds its id free, the second doesn't. Standard is
  // copied under a new id even where its own is free, since a file with that id would replace the
  // built-in one.
  expect([take("bug"), take("bug"), take("standard")]).toEqual(["bug", "bug-copy", "standard-copy"]);
  // Only the other project's own folder is searched, so a global workflow isn't found.
  expect(() => take("mine")).toThrow("No such workflow.");
  expect(store.others([project, other], project).map(({ workflows }) => workflows.map(({ id }) => id))).toEqual([
    ["bug", "standard"],
  ]);
});

test("a new name leaves the file where it is, and makes one of the built-in workflow", () => {
  write("project", "bug");
  expect(store.rename(project, "bug", "project", " Bugs ").workflow?.name).toBe("Bugs");
  expect(readdirSync(store.dirFor(project, "project"))).toEqual(["bug.json"]);
  // The engine reads the check as work; the file keeps its command.
  const file = readFileSync(join(store.dirFor(project, "project"), "bug.json"), "utf8");
  expect(JSON.parse(file)).toEqual(JSON.parse(text("bug", "Bugs")));
  // The built-in workflow has no file, so the rename writes one to the global folder under the
  // same id.
  expect(store.rename(project, "standard", "built-in", "Ours")).toMatchObject({
    scope: "global",
    workflow: { name: "Ours" },
  });
  expect(listed()[0]).toBe("standard global built-in");
  expect(() => store.rename(project, "bug", "global", "x")).toThrow("No such workflow.");
  expect(() => store.rename(project, "bug", "project", " ")).toThrow("Give the workflow a name.");
});

test("saving writes over another workflow only when it is meant to", () => {
  write("project", "bug");
  const { workflow } = store.list(project).find(({ id }) => id === "bug")!;
  expect(() => store.save(project, workflow!, "project")).toThrow('There is already a workflow "bug" in that place.');
  // Even with replace the definition is checked before anything is written, so a bad one can't
  // destroy the file.
  expect(() => store.save(project, { ...workflow!, steps: [] }, "project", { replace: true })).toThrow(
    '"steps" must be',
  );
  expect(readFileSync(join(store.dirFor(project, "project"), "bug.json"), "utf8")).toBe(text("bug"));
});

test("removing Standard removes the built-in one for good", () => {
  write("project", "bug");
  store.remove(project, "bug", "project");
  expect(() => store.remove(project, "bug", "project")).toThrow("No such workflow.");
  // There is no such file here, yet this isn't refused: what counts is the mark left in the global
  // folder, which is created for it.
  store.remove(project, "standard", "project");
  expect([listed(), existsSync(store.dirFor(project, "global"))]).toEqual([[], true]);
});
