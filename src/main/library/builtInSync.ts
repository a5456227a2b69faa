// Keeps the app's own items: their words follow the app. Their rules are given once, so the playbook stays as the person
// leaves it.

import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { lstat, readdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { renderDoc } from "../../shared/library/document";
import type { PlaybookRule } from "../../shared/library/playbook";
import { TOOL } from "../../shared/mcp/office";
import { writeWhole } from "../base/files";
import { BROWSER_ID, FORMS_ID, GUIDE_ID, VISUALS_ID } from "./builtIn";
import { BROWSER, FORMS, VISUALS } from "./builtInTexts";
import { SOURCE } from "./items";
import type { Playbooks } from "./playbooks";
import { SKILL } from "./skillFiles";
import type { Library } from "./store";

/**
 * Marks an item as the app's own in two ways: skills carry it in their SOURCE file, instructions
 * in the head of their document.
 */
const BUILT_IN = "built-in";

export interface SyncDeps {
  library: Library;
  playbooks: Playbooks;
}

/**
 * A page under its name in the guide's folder, which it keeps in the skill's folder. The text is
 * already without pictures. Pages go into the hash as JSON, so another field here changes the
 * stamp and has the guide written anew.
 */
interface Page {
  file: string;
  text: string;
}

/** The app's guide, a page a file. Without pages, all stays as it was. */
export async function syncGuide(deps: SyncDeps, guideFolder: string): Promise<void> {
  // A folder that can't be read counts as empty. Sorting keeps the hash and the list of pages
  // independent of the order in which the system names the files.
  const files = (await readdir(guideFolder).catch(() => [])).filter((file) => file.endsWith(".md")).sort();
  // An empty list must not reach keepSkill: it would count as a change and clear the folder.
  if (files.length === 0) return;
  // A page that can't be read fails the sync here, before anything is written.
  const pages = await Promise.all(
    files.map(async (file) => ({ file, text: forAgent(await readFile(join(guideFolder, file), "utf8")) })),
  );
  const text = renderDoc({
    name: "Quillmoor guide",
    description:
      "How to do things in Quillmoor, step by step, from the app's own guide. Read it when the user asks how to do something in the app.",
    body: guideText(pages),
  });
  // The skill comes before its rule: if writing fails, no marker is left and the next run tries
  // both again.
  await keepSkill(deps, { id: GUIDE_ID, stamp: ".qm-guide-hash", text, pages });
  // New wording here reaches only a library that has neither the marker nor a rule for this id.
  giveRules(deps, ".guide-rule", [
    onDemand(GUIDE_ID, "the user asks how to do something in Quillmoor (a button, menu, setting or feature)"),
  ]);
}

/** How agents use their Preview as a browser. */
export async function syncBrowserSkill(deps: SyncDeps): Promise<void> {
  const text = renderDoc({
    name: "Preview browser",
    description:
      "Use this agent's Preview tab as a real browser, on the person's logins: open pages, read them, click, fill in forms, take screenshots. Read it when a task needs a real browser.",
    body: BROWSER,
  });
  // No pages are given, so new words replace SKILL.md but other files in the folder stay.
  await keepSkill(deps, { id: BROWSER_ID, stamp: ".qm-browser-hash", text });
  giveRules(deps, ".browser-rule", [
    onDemand(
      BROWSER_ID,
      "the task needs a real browser: log into a site, click through pages, fill in a form, or read what a page draws with a script (fetching its text is not enough)",
    ),
  ]);
}

/** What the chat draws besides text. */
export async function syncVisuals(deps: SyncDeps): Promise<void> {
  const visuals = {
    name: "Chat visuals",
    description: "Draw diagrams, tables and forms in the chat on your own, where they say it better than words.",
    body: VISUALS,
  };
  const forms = {
    name: "Chat forms",
    description:
      "How to ask the person several things at once with a form in the chat (A2UI): the format and the components.",
    body: FORMS,
  };
  for (const [id, words] of Object.entries({ [VISUALS_ID]: visuals, [FORMS_ID]: forms })) {
    const file = deps.library.fileOf("instruction", id);
    const text = renderDoc({ ...words, source: BUILT_IN });
    // Instructions have no stamp: the file is compared whole, and one that differs, is gone or
    // can't be read is written again.
    if ((await readFile(file, "utf8").catch(() => "")) !== text) writeWhole(file, text);
  }
  giveRules(deps, ".visuals-rule", [
    { id: VISUALS_ID, mode: "always", when: "", strength: "soft" },
    onDemand(
      FORMS_ID,
      "you need the person to choose or fill in several things, and a form in the chat (A2UI) beats a list of questions",
    ),
  ]);
}

/** Pictures are not for agents. */
const forAgent = (page: string): string => page.replace(/^!\[[^\]]*\]\([^)]*\)\n+/gm, "");

function guideText(pages: readonly Page[]): string {
  // "# Hire an agent", a blank line and "How to get help." become "- hire.md: Hire an agent. How
  // to get help." The title is the first "# " line anywhere. The description is the first line
  // after line one that has text and begins with neither # nor !, and stays empty if there is
  // none.
  const lines = pages.map(({ file, text }) => {
    const title = /^# (.*)$/m.exec(text)?.[1]?.trim() ?? "";
    const about =
      text
        .split("\n")
        .slice(1)
        .find((line) => line.trim() && !/^[#!]/.test(line)) ?? "";
    return `- ${file}: ${title}. ${about.trim()}`;
  });
  return [
    "This is the guide to using Quillmoor, the same pages as the guide on GitHub.",
    `When the user asks how to do something in the app, read the page that covers it first with ${TOOL.library_get} and its file name, and do not answer from memory: the buttons, menus and settings change between versions, and the pages are kept to the version in use.`,
    "Give the steps the way the page gives them, naming each button, tab and setting as it is written there. If no page covers it, say so; do not guess a control's name.",
    [`Pages (read one with ${TOOL.library_get}('${GUIDE_ID}', file)):`, ...lines].join("\n"),
  ].join("\n\n");
}

interface OwnSkill {
  id: string;
  /** The file that tells what the app last wrote: the person's changes stay until the app's words change. */
  stamp: string;
  text: string;
  /** Files that are all the app's. */
  pages?: Page[];
}

/**
 * Compares, clears, writes, and stamps last. The stamp holds the hash of the app's words, not of
 * the files, so an edited SKILL.md goes unnoticed until those words change, and is then replaced.
 */
async function keepSkill({ library }: SyncDeps, { id, stamp, text, pages }: OwnSkill): Promise<void> {
  const folder = library.skillDir(id);
  const hash = createHash("sha256")
    .update(text + (pages ? JSON.stringify(pages) : ""))
    .digest("hex");
  // A missing stamp reads as "", which no digest equals, so a new or removed skill is written.
  if ((await readFile(join(folder, stamp), "utf8").catch(() => "")) === hash) return;
  // Behind a link lies somebody's own folder.
  const isLink = (await lstat(folder).catch(() => undefined))?.isSymbolicLink();
  // The link has to go before the writes below, which would otherwise land in the folder it points
  // to.
  if (isLink) await library.remove(id);
  // With pages the folder is emptied first, or a page dropped from the guide would stay readable.
  // That takes anything else in it along. The force option lets a folder pass that isn't there.
  if (isLink || pages) await rm(folder, { recursive: true, force: true });
  for (const { file, text: words } of pages ?? []) writeWhole(join(folder, file), words);
  writeWhole(join(folder, SKILL), text);
  writeWhole(join(folder, SOURCE), BUILT_IN);
  // If a write above throws, the new hash isn't stored, and the next run starts over.
  writeWhole(join(folder, stamp), hash);
}

const onDemand = (id: string, when: string): PlaybookRule => ({ id, mode: "on-demand", when, strength: "soft" });

/**
 * Gives the rules once for each library: the marker's existence is what counts here, not its
 * content. No await stands between reading the playbook and saving it, so two syncs in this
 * process can't interleave there. The list must not be empty, as its first id goes into the
 * marker.
 */
function giveRules({ library, playbooks }: SyncDeps, marker: string, rules: PlaybookRule[]): void {
  const file = join(library.root, "playbooks", marker);
  if (existsSync(file)) return;
  const now = playbooks.read();
  // A rule that the playbook already has for an id is kept with its own mode and wording.
  const missing = rules.filter(({ id }) => !now.some((rule) => rule.id === id));
  if (missing.length > 0) playbooks.save(undefined, [...now, ...missing]);
  // Comes after the save: if that throws, the next run tries again, and the filter above keeps
  // rules from being doubled.
  writeWhole(file, rules[0]!.id);
}
