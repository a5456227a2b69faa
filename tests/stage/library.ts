// A made-up library: what its window is shown with.
import type { ItemKind, ListedItem, SkillFile, SkillPlace } from "../../src/shared/library/items";
import { merge, type PlaybookRule, sameRules } from "../../src/shared/library/playbook";
import type { SkillCandidate, SkillPlaces } from "../../src/shared/library/skills";
import type { Holder, ItemStats, ItemUsage } from "../../src/shared/library/uses";
import { FOLDER } from "./crew";
import type { Answers } from "./stage";

const HOME = "/home/kim";

/**
 * `id` serves as both id and name unless `given` has its own id, as with "Tests first" and
 * `tests-first`. `body` and `tokens` come after the spread, so the token counts always belong to
 * the body that is really there.
 */
const item = (kind: ItemKind, id: string, description: string, given: Partial<ListedItem> = {}): ListedItem => {
  // `??` and not `||`: the empty body of `old-deploys` has to stay empty. Without a body the
  // description is repeated thirty times, which makes a text long enough to fill a view.
  const body = given.body ?? `# ${id}\n\n${`${description}. `.repeat(30)}\n\n- Say what changed\n- Say why\n`;
  return {
    id,
    kind,
    name: id,
    description,
    source: "new",
    dir: kind === "skill" ? `${HOME}/.quillmoor/library/skills/${id}` : "",
    ...given,
    body,
    tokens: { description: Math.ceil(description.length / 4), body: Math.ceil(body.length / 4) },
  };
};

/**
 * An empty `at` differs from none. `{}` gives a place with all defaults, global under
 * `~/.claude/skills`, as for `house-style`; undefined gives no place at all, as for
 * `invoice-layout`.
 */
const skill = (id: string, description: string, at?: Partial<SkillPlace>, bytes = 48_000) => {
  const place: SkillPlace | undefined = at && {
    ...{ kind: "global", real: `${HOME}/.claude/skills/${id}`, label: "~/.claude/skills" },
    ...at,
  };
  // The source is where the skill came from if that is known, else the label of its folder:
  // `release-notes` shows "acme/skills", `house-style` shows "~/.claude/skills".
  return item("skill", id, description, {
    source: place ? place.from || place.label : "~/.agents/skills",
    ...(place && { place }),
    size: { bytes, at: 1 },
  });
};

const reached = (
  id: string,
  triggered: number,
  related: number,
  read: number,
  declined: number,
  reasons: string[] = [],
) => {
  // `read` fills three counts at once, and the single provider repeats the totals, so the sum over
  // providers matches the item. For `money` that is 30 triggered, 12 related, 2 read and 1
  // declined.
  const counts = { triggered, related, relatedAnswered: read, answered: read, used: read, delivered: 0, declined };
  return { id, ...counts, reasons, providers: [{ id: "claude", ...counts }] };
};
/**
 * Two of the reasons for `accessible-forms` differ only in a capital and a full stop, so the view
 * gets near duplicates to deal with.
 */
const REACH: ItemStats[] = [
  reached("accessible-forms", 41, 10, 1, 8, ["No forms here.", "no forms here", "only a heading changed"]),
  reached("money", 30, 12, 2, 1),
  reached("house-style", 22, 9, 5, 1),
  reached("release-notes", 9, 8, 7, 0),
  reached("sql-review", 4, 1, 1, 0),
];

/**
 * The picture has no `tokens`, so a view must cope with a file that has no count. Each skill gets
 * this same list.
 */
const FILES: SkillFile[] = [
  { path: "README.md", tokens: 420 },
  { path: "examples/shop.md", tokens: 1310 },
  { path: "examples/notes.md", tokens: 210 },
  { path: "scripts/collect.sh", tokens: 96 },
  { path: "assets/cover.png" },
];

const acme = { from: "acme-skills 1.2.0", license: "MIT", kind: "plugin" } as const;
/**
 * Sets `real` itself because the default in `skill` points into the home folder. The id passed
 * here should be the skill's own.
 */
const inShop = (id: string): Partial<SkillPlace> => ({
  ...{ kind: "project", project: FOLDER, label: "this project's .claude/skills" },
  real: `${FOLDER}/.claude/skills/${id}`,
});

export const ITEMS: ListedItem[] = [
  skill("release-notes", "Turns merged work into notes a customer reads. Use it before a release", {
    from: "acme/skills",
  }),
  skill("accessible-forms", "Labels, errors and the keyboard in forms", { from: "acme/skills" }),
  skill("sql-review", "Looks for slow queries before they ship", { from: "acme/skills" }, 912_000),
  skill("house-style", "How we word buttons, emails and errors", {}),
  skill("picture-sizes", "Which sizes the shop serves, and why", {}, 2.4 * 1024 ** 3),
  skill("money", "Cents, rounding and tax in this code", inShop("money")),
  skill("test-orders", "Places an order in the sandbox and reads it back", inShop("test-orders")),
  skill("seed-data", "Fills a fresh database with a small shop", inShop("seed-data")),
  skill("pdf-tools", "Reads, fills and joins PDF files", acme),
  skill("invoice-layout", "Where things stand on an invoice, and its fonts"),
  item("skill", "old-deploys", "", {
    body: "",
    missing: true,
    source: "~/gone",
    place: { kind: "global", real: `${HOME}/gone/old-deploys`, label: "~/gone" },
  }),
  item("instruction", "Tests first", "Every change begins with a test", {
    id: "tests-first",
    body: "Write the failing test first.\nRun the whole suite before you commit.",
  }),
  item("instruction", "Chat visuals", "How to draw in a reply", { id: "chat-visuals", source: "built-in" }),
  item("prompt", "release-checklist", "What to look at before a release goes out"),
].sort((a, b) => a.name.localeCompare(b.name));

/**
 * The cast narrows the type alone; the spread still copies `from` and `project`. A project's
 * candidate lies below its project and the others below home, so `log-reader` gets
 * `/home/kim/shop/.agents/skills/log-reader`. `library:import` finds candidates by this `dir`.
 */
export const FOUND: SkillCandidate[] = [
  { name: "invoice-layout", kind: "global", source: "~/.agents/skills" },
  { name: "figma-export", kind: "global", source: "~/.agents/skills", from: "design/kit" },
  { name: "log-reader", kind: "project", source: "this project's .agents/skills", project: FOLDER },
].map((one) => ({
  ...(one as Pick<SkillCandidate, "name" | "kind" | "source">),
  description: `What ${one.name} does, in a line that an agent judges its work by`,
  dir: `${one.project ?? HOME}/.agents/skills/${one.name}`,
  real: `${one.project ?? HOME}/.agents/skills/${one.name}`,
}));

/** Hundreds of skills, as somebody has who never throws one away. */
export const manyItems = (count: number): ListedItem[] =>
  Array.from({ length: count }, (_, at) => {
    // Ten skills pass the filter and the index runs over the first nine, so item 9 is
    // `accessible-forms` again. With fewer than nine, the lookup would give undefined and the
    // destructuring would throw.
    const { name, description, place } = ITEMS.filter(({ kind, missing }) => kind === "skill" && !missing)[at % 9]!;
    // The number goes into both the id and the real path, so copies of one skill stay apart. A
    // skill without a place stays without one. Sizes grow from 0 bytes by 1000 each.
    return skill(`${name}-${at}`, description, place && { ...place, real: `${place.real}-${at}` }, 1000 * at);
  });

/**
 * The figures hang on the item's position, which `flatMap` passes in. After a removal, the items
 * behind it show other figures than before.
 */
const usageOf = ({ id, kind }: ListedItem, at: number): ItemUsage[] => {
  if (at % 3 === 2 || kind === "prompt") return [];
  // Thirty daily counts, most of them 0. At position 1 the modulus is 5, so days 0, 5, 10, 15, 20
  // and 25 count with 1, 2, 3, 0, 1 and 2: nine uses. At position 0 the days that match all give
  // 0, which makes an item that has a record but no use.
  const days = Array.from({ length: 30 }, (_, day) => ((day * 7 + at * 5) % (4 + (at % 5)) === 0 ? (day + at) % 4 : 0));
  const used = days.reduce((sum, uses) => sum + uses, 0);
  const who = ["ann", "bob", "cleo", "dev"].slice(0, 1 + (at % 4)).map((name, i) => ({ id: `agent-${i}`, name }));
  // Rounding one share up and the other down keeps the sum: nine uses become 8 and 1. A single use
  // becomes 1 and 0, and the filter drops the project with 0.
  const projects = [
    { key: "shop-1", used: Math.ceil(used * 0.8) },
    { key: "notes-1", used: Math.floor(used * 0.2) },
  ].filter((project) => project.used > 0);
  const agents = who.map(({ name }) => name);
  // An item without uses was last used at least 31 days ago, before the thirty days that `days`
  // covers. With uses it was `at + 2` hours ago, so position 1 gives three hours.
  const hoursAgo = used > 0 ? at + 2 : 24 * (at + 31);
  return [{ id, used, last: Date.now() - hoursAgo * 3_600_000, days, agents, accounts: [], who, projects }];
};

/**
 * `gone-long-ago` names no item in `ITEMS`, and `pdf-tools` is switched off: two kinds of rule
 * that the preview has to leave out. `sql-review` is on demand with an empty `when`, which brings
 * out the fallback words.
 */
const RULES: { global: PlaybookRule[]; workspace: PlaybookRule[] } = {
  global: [
    { id: "tests-first", mode: "always", when: "", strength: "soft" },
    { id: "house-style", mode: "on-demand", when: "you write words that customers read", strength: "medium" },
  ],
  workspace: [
    { id: "money", mode: "always", when: "", strength: "hard" },
    { id: "release-notes", mode: "on-demand", when: "you write or update release notes", strength: "hard" },
    { id: "sql-review", mode: "on-demand", when: "", strength: "soft" },
    { id: "seed-data", mode: "step", when: "", strength: "soft" },
    { id: "gone-long-ago", mode: "on-demand", when: "a build fails", strength: "soft" },
    { id: "pdf-tools", mode: "off", when: "", strength: "soft" },
  ],
};

/**
 * States are worked out from the items given, so a skill that was just imported or removed shows
 * at the next call. A skill from a plugin or without a place gets "none" for both targets. The
 * keys in `states` have to be ids from `targets`.
 */
const places = (items: readonly ListedItem[]): SkillPlaces => ({
  claudeOff: ["sql-review"],
  claudeOwn: ["pdf-tools"],
  targets: [
    { id: "claude", label: "Claude (outside the app)", dir: `${HOME}/.claude/skills`, present: true },
    { id: "agy-cli", label: "Antigravity CLI", dir: `${HOME}/.gemini/antigravity-cli/skills`, present: false },
    { id: "agy-app", label: "Antigravity app", dir: `${HOME}/.gemini/config/skills`, present: false },
    { id: "project-claude", label: "This project (Claude Code)", dir: `${FOLDER}/.claude/skills`, present: true },
    { id: "project", label: "This project (Antigravity)", dir: `${FOLDER}/.agents/skills`, present: true },
  ],
  skills: items
    .filter(({ kind }) => kind === "skill")
    .map(({ id, place }) => ({
      id,
      states: {
        claude: place?.kind === "global" ? "linked" : "none",
        "project-claude": place?.kind === "project" ? "copy" : "none",
      },
    })),
  projects: [
    { key: "shop-1", path: FOLDER, name: "shop" },
    { key: "notes-1", path: `${HOME}/notes`, name: "notes" },
  ],
});

/**
 * Ids and names match the first three agents that `makeAgents` gives by default. Only ann holds an
 * outdated copy.
 */
const HOLDERS: Holder[] = [
  { id: "agent-0", name: "ann", provider: "claude", stale: true },
  { id: "agent-1", name: "bob", provider: "claude", stale: false },
  { id: "agent-2", name: "cleo", provider: "claude", stale: false },
];

/** What stands behind the library window; what is saved in it holds until the scene ends. */
export function library(given: readonly ListedItem[] = ITEMS, found = FOUND): Answers {
  let items = [...given];
  // A copy, because `playbook:set` puts new rules into it; without it one scene's rules would show
  // up in the next.
  const rules = structuredClone(RULES);
  const nameOf = (id: string) => items.find((one) => one.id === id)?.name ?? id;
  return {
    "library:list": () => ({ items, usage: items.map(({ id }) => ({ id, claude: 11, agy: 2, total: 13 })) }),
    "library:files": (id) => (items.find((one) => one.id === id)?.kind === "skill" ? FILES : []),
    "library:stats": () => ({ items: REACH, agents: [], top: [] }),
    "library:usage30": () => items.flatMap(usageOf),
    "library:places": () => places(items),
    "library:sources": () => found,
    "library:holders": () => HOLDERS,
    "library:silent": () => [],
    "library:remove": (id) => {
      // The item's rules stay in the playbook. The preview passes over them, since it looks up
      // each rule's item.
      items = items.filter((one) => one.id !== id);
    },
    "library:save": ({ id = "", kind, name, description, body }) => {
      // The old item is spread first, so an edit keeps its place, source and size, while the new
      // body gets fresh token counts. For a new item the search gives undefined, which spreads to
      // nothing.
      const saved = item(kind, name, description, { ...items.find((one) => one.id === id), name, description, body });
      // An item that is saved again keeps its id even under a new name, so its rules still find
      // it. A new one gets its id from the name: "House Words" becomes `house-words`.
      saved.id = id || name.toLowerCase().replaceAll(" ", "-");
      // The entry with that id is taken out first, so saving replaces it. A new item whose name
      // leads to an id in use replaces that item as well.
      items = [...items.filter((one) => one.id !== saved.id), saved].sort((a, b) => a.name.localeCompare(b.name));
      return { saved };
    },
    "library:import": (_folder, dirs) => {
      const added = found.filter(({ dir }) => dirs.includes(dir));
      // Only `real` is handed on, so each import becomes a global skill with the default label,
      // also one that was found in a project. A folder that matches no candidate is passed over
      // without a word in `skipped`.
      items = [...items, ...added.map(({ name, description, real }) => skill(name, description, { real }))];
      return { added: added.map(({ name }) => name), skipped: [] };
    },
    "library:original-diff": () => ["SKILL.md", "README.md", "scripts/collect.sh", "notes.md", "old.md"],
    "playbook:get": () => rules,
    "playbook:set": (folder, next, opened = rules[folder ? "workspace" : "global"]) => {
      const level = folder ? "workspace" : "global";
      // `opened` is the level as the editor first saw it. If the rules have changed since, `next`
      // is dropped and the caller gets the current rules back, so one window can't overwrite
      // another's work. Without `opened` the current rules are compared with themselves and the
      // save goes through.
      if (sameRules(opened, rules[level])) rules[level] = next;
      return rules[level];
    },
    "library:preview": () => {
      const merged = merge([rules.global, rules.workspace]);
      // Leaves out rules that are off and rules whose item is gone. The second check is what makes
      // the `!` in `core` hold: each id there is sure to have an item.
      const live = merged.filter(({ id, mode }) => mode !== "off" && items.some((one) => one.id === id));
      const always = live.filter(({ mode }) => mode === "always");
      // A rule with the mode "step", such as the one for `seed-data`, goes into neither list. It
      // doesn't appear in `core`, but its id is still in `indexIds`.
      const pointed = live.filter(({ mode }) => mode === "on-demand");
      // Bodies are cut at 200 characters, and an empty `when` reads "when it applies".
      const core = [
        "Always follow:",
        ...always.map(({ id }) => `- ${nameOf(id)}: ${items.find((one) => one.id === id)!.body.slice(0, 200)}`),
        "",
        "Library: call library_index to see what is available for this workspace, and library_get(id) to read an item before doing the task it covers.",
        "When it applies:",
        ...pointed.map(({ id, when }) => `- ${when || "when it applies"}: ${id}`),
      ].join("\n");
      // Everything but soft rules is named in the reminder, whether always or on demand. A hard
      // rule without a `when`, such as `money`, reads "money (when it applies)".
      const firm = live.filter(({ strength }) => strength !== "soft");
      // The same measure as in `item`, four characters to a token and rounded up, so the figures
      // can be compared.
      const coreTokens = Math.ceil(core.length / 4);
      return {
        core,
        coreTokens,
        appTokens: 0,
        indexIds: live.map(({ id }) => id),
        reminder: `Reminder: ${firm.map(({ id, when }) => `${id} (${when || "when it applies"})`).join("; ")}.`,
        hardIds: [],
        mediumIds: [],
        forcedCheckTokens: 0,
        rules: merged,
      };
    },
  };
}
