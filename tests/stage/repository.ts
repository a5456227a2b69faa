// A made-up agent's worktree: enough of git for the views of changes and files.
import type { AgentChanges, CommitEntry, DiffPair, FileChange, WorktreeStatus } from "../../src/shared/code";
import type { Answers } from "./stage";

const TOTAL = `import { round } from "../money/round";
import type { Line, Order } from "./order";

/** What a customer pays, in cents. */
export function total(order: Order): number {
  const net = order.lines.map((line) => round(line.price * line.count * line.off));
  return sum(net) + round(sum(net) * order.tax);
}

function sum(parts: readonly number[]): number {
  return parts.reduce((all, part) => all + part, 0);
}

/** Lines that a discount made free are not shipped alone. */
export function shipped(lines: readonly Line[]): Line[] {
  const paid = lines.filter((line) => line.price * line.off > 0);
  return paid.length ? [...lines] : [];
}

export function isEmpty(order: Order): boolean {
  return order.lines.length === 0;
}

export const FREE_FROM = 5_000;

export function shipping(order: Order): number {
  if (isEmpty(order)) return 0;
  return total(order) >= FREE_FROM ? 0 : 490;
}
`;

/**
 * Made from TOTAL by replacing text, so both searched pieces must stay in TOTAL letter for letter:
 * `replace` gives back the text unchanged when it finds nothing, and the diff would lose that
 * change without an error.
 */
const MENDED = TOTAL.replace(
  `  const net = order.lines.map((line) => round(line.price * line.count * line.off));
  return sum(net) + round(sum(net) * order.tax);`,
  `  const net = sum(order.lines.map((line) => line.price * line.count * line.off));
  // Rounded once, at the end: line by line the cents add up to another sum than the tax sees.
  return round(net * (1 + order.tax));`,
).replace("? 0 : 490;", "? 0 : SHIPPING[order.country];");

/**
 * The second row tells the two ways of rounding apart. 333 * 0.5 is 166.5, and with 7 % tax
 * 178.155, which rounds to 178. Rounded line by line it is 167 + 12 = 179.
 */
const TEST = `import { expect, test } from "vitest";
import { total } from "./total";

test.each([
  [[1999, 0.9], 0.19, 2141],
  [[333, 0.5], 0.07, 178],
])("%j at %d costs %d", ([price, off], tax, cents) => {
  expect(total({ lines: [{ price, off, count: 1 }], tax })).toBe(cents);
});
`;

const file = (path: string, status: FileChange["status"] = "modified", more?: object): FileChange => ({
  path,
  status,
  ...more,
});

const BRANCH = [
  file("cart/total.ts"),
  file("cart/total.test.ts", "added"),
  file("cart/order.ts"),
  file("cart/legacy/roundEachLineOnItsOwnAndHopeForTheBest.ts", "deleted"),
  file("cart/legacy/index.ts", "deleted"),
  file("docs/How we round – Ümläute, spaces & “quotes”.md", "added"),
  file("money/round.ts"),
  file("package.json"),
  file("public/images/receipt@2x.png", "added"),
  file("services/billing/src/main/kotlin/shop/billing/InvoiceNumberGenerator.kt"),
  file("services/billing/src/main/kotlin/shop/billing/TaxTable.kt"),
  file("README.md"),
];

/**
 * An empty side stands for a file that was added or deleted. Paths without an entry here get the
 * pair that OTHER makes.
 */
const TEXTS: Record<string, DiffPair> = {
  "cart/total.ts": { original: TOTAL, current: MENDED },
  "cart/total.test.ts": { original: "", current: TEST },
  "cart/legacy/index.ts": { original: 'export * from "./roundEachLineOnItsOwnAndHopeForTheBest";\n', current: "" },
  "public/images/receipt@2x.png": {
    original: "",
    current: "",
    note: "public/images/receipt@2x.png is not text, so there is nothing to compare here.",
  },
  "money/round.ts": {
    original: "export const round = (cents: number) => Math.round(cents);\n",
    current: `<<<<<<< HEAD
export const round = (cents: number) => Math.round(cents + Number.EPSILON);
=======
export const round = (cents: number) => Math.trunc(cents + 0.5);
>>>>>>> main
`,
  },
};

const SUBJECTS = [
  "Round once, at the end",
  "Test totals with a discount, for every country that has a tax of its own and ships on Sundays",
  "Drop the old way to round",
  "Shipping by country",
  "Invoice numbers without gaps",
];
const AUTHORS = ["ann", "Kim Lindqvist"];

/**
 * Newest first, and each entry follows from its index alone, so that two calls with the same
 * `from` give the same list. The ages grow faster than the index: 3 minutes, then 50 * 2 = 100,
 * then 97 * 3 = 291.
 */
export function commits(count: number, from = Date.now()): CommitEntry[] {
  return Array.from({ length: count }, (_, i) => {
    // Multiplying spreads neighbouring indexes over different hex digits, and the padding brings
    // them to the 40 characters of a git hash.
    const hash = ((i + 7) * 2654435761).toString(16).padEnd(40, "3a9f0c");
    return {
      hash,
      short: hash.slice(0, 7),
      subject: SUBJECTS[i % SUBJECTS.length]!,
      author: AUTHORS[Number(i > 3)]!,
      at: from - (i * 47 + 3) * 60_000 * (1 + i),
      files: 1 + ((i * 3) % 7),
      added: (i * 37 + 12) % 180,
      deleted: (i * 13) % 60,
      head: i === 0,
      local: i < 2,
    };
  });
}

export interface Repository {
  changes: AgentChanges;
  status: WorktreeStatus;
  log: CommitEntry[];
  /**
   * The same object for every repository made here: a scene that wants other texts should give a
   * new record rather than write into this one.
   */
  texts: Record<string, DiffPair>;
  /** What stands on disk, where it isn't the new side of a diff. */
  disk: Record<string, string>;
  /**
   * The answers only read this list. Writing to a new path puts its text on `disk` but doesn't add
   * the path here.
   */
  files: string[];
  /** Milliseconds that git takes for a path, or for everything under "". It is done at once when that is taken back. */
  slow: Record<string, number>;
}

/**
 * Makes new status lists, log and disk on every call, so that what one scene stages or commits
 * doesn't reach the next. `cart/total.ts` is both staged and changed, as after an edit that
 * follows staging, and the conflict of `money/round.ts` has its markers in TEXTS.
 */
export function repository(): Repository {
  return {
    changes: { base: "main", branch: "qm/ann", files: BRANCH, hint: null },
    status: {
      staged: [file("cart/total.test.ts", "added"), file("cart/total.ts")],
      changed: [
        file("cart/order.ts"),
        file("cart/total.ts"),
        file("money/round.ts", "modified", { conflict: true }),
        file("README.md"),
      ],
      untracked: [file("docs/How we round – Ümläute, spaces & “quotes”.md", "added"), file("notes.txt", "added")],
    },
    log: commits(12),
    texts: TEXTS,
    disk: {},
    slow: {},
    files: [
      ...BRANCH.filter((one) => one.status !== "deleted").map((one) => one.path),
      ...[".gitignore", "Dockerfile", "LICENSE", "tsconfig.json", "vite.config.ts", "package-lock.json"],
      ...["docs/price list.pdf", "public/index.html", "public/style.css", "scripts/deploy.sh", "db/schema.sql"],
    ],
  };
}

/**
 * Encoded because a bare `#` of the fill colour would begin the fragment of the address and cut
 * the picture off.
 */
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="240" height="160"><rect width="240" height="160" fill="#6ad0e0"/></svg>',
)}`;

const OTHER = (path: string): DiffPair => ({
  original: `// ${path}\nexport const old = 1;\n`,
  current: `// ${path}\nexport const now = 2;\n`,
});

/** Answers the code requests from the repository, which they change as git would. */
export function codeAnswers(repo: Repository): Answers {
  // Held from here on: a scene may change the lists within `repo.status`, but a new object put in
  // its place wouldn't be seen by these answers.
  const { status } = repo;
  // Waits in steps of at most 20 ms and reads `repo.slow` again at each one. With 500 it ends
  // after about half a second, but soon after a scene sets it to 0. Even without an entry it waits
  // for one timer, so the answer never comes in the same turn.
  const pause = async (path = "") => {
    const began = performance.now();
    do await new Promise((resolve) => setTimeout(resolve, Math.min(repo.slow[path] ?? 0, 20)));
    while (performance.now() - began < (repo.slow[path] ?? 0));
  };
  // What was written wins, even an empty text, since `??` passes over only null and undefined.
  // After it comes the new side of the diff.
  const textOf = (path: string) => repo.disk[path] ?? (repo.texts[path] ?? OTHER(path)).current;
  // Removes the paths from the named lists and returns their entries, for the caller to put
  // elsewhere or drop. Paths that are in none of the lists are ignored.
  const take = (lists: Exclude<keyof WorktreeStatus, "merging">[], paths: string[]) =>
    lists.flatMap((list) => {
      const taken = status[list].filter((one) => paths.includes(one.path));
      status[list] = status[list].filter((one) => !paths.includes(one.path));
      return taken;
    });
  const commit = () => {
    // `commits(1)` gives the same hash as the newest entry of the first log, hence another one
    // here, by which the detail can be found.
    repo.log.unshift({ ...commits(1)[0]!, hash: "f".repeat(40), subject: "New" });
    status.staged = [];
  };
  return {
    "code:place": () => ({ git: true, branch: repo.changes.branch }),
    "code:changes": async () => {
      // Without a path this waits for the entry under "" alone; a delay set for a single path
      // doesn't hold it up.
      await pause();
      // The list is copied, so that a view which sorts or cuts it leaves the repository's own as
      // it is.
      return { ...repo.changes, files: [...repo.changes.files] };
    },
    "code:status": () => structuredClone(status),
    "code:branches": () => ({
      current: repo.changes.base,
      branches: [
        { name: "main", kind: "local", checkedOut: true },
        { name: "release/2026-01", kind: "local", checkedOut: false },
        { name: "origin/main", kind: "remote", checkedOut: false },
      ],
    }),
    "code:set-base": (_id, base) => {
      // A new object instead of a changed one: BRANCH stays shared, and the next request for
      // changes tells the new base.
      repo.changes = { ...repo.changes, base, hint: null };
    },
    "code:diff": async (_id, path) => {
      await pause(path);
      return repo.texts[path] ?? OTHER(path);
    },
    "code:dirty-diff": (_id, path) => repo.texts[path] ?? OTHER(path),
    "code:commit-diff": (_id, _hash, path) => repo.texts[path] ?? OTHER(path),
    "code:stage": (_id, paths) => {
      // `push` holds on to the `staged` array before `take` runs. That works because `take`
      // replaces only the lists it is given, so the target must not be among them.
      status.staged.push(...take(["changed", "untracked"], paths));
    },
    "code:unstage": (_id, paths) => {
      status.changed.push(...take(["staged"], paths));
    },
    "code:discard": (_id, path) => void take(["changed", "untracked"], [path]),
    "code:commit": () => {
      // Takes the changed and untracked files along, whereas "code:commit-staged" leaves both
      // lists alone.
      commit();
      status.changed = [];
      status.untracked = [];
    },
    "code:commit-staged": commit,
    "code:merge": () => repo.changes.base,
    "code:pr": () => "https://github.com/example/shop/pull/7",
    "code:log": (_id, { limit = 50, skip = 0, search = "" } = {}) => {
      // The search comes before the paging, so `total` and `more` count matches. With 12 matches,
      // a limit of 5 and a skip of 5, entries 5 to 9 come back and `more` is true, as 12 > 10.
      const found = repo.log.filter((one) => one.subject.toLowerCase().includes(search.toLowerCase()));
      return {
        commits: found.slice(skip, skip + limit),
        total: found.length,
        more: found.length > skip + limit,
      };
    },
    "code:commit-detail": (_id, hash) => {
      // The hash must be in the log; an unknown one throws here, and the request is refused.
      const { author, at, subject } = repo.log.find((one) => one.hash === hash)!;
      const body = "Each line was rounded on its own, so that the sum and the tax could disagree by a cent.";
      return { author, at, subject, body, files: repo.changes.files.slice(0, 5) };
    },
    "code:files": () => [...repo.files],
    "code:read": async (_id, path) => {
      // The wait comes before the reading, so a text written meanwhile is the one returned.
      await pause(path);
      return textOf(path);
    },
    "file:image": (_id, path) => ({ path, name: path, kind: "image", size: 1, inside: true, rel: path, src: PICTURE }),
    "read-image": () => PICTURE,
    "code:write": async (_id, path, text) => {
      // Until the wait is over, reading still gives the old text. The diffs come from `texts` and
      // don't change with a write.
      await pause(path);
      repo.disk[path] = text;
    },
  };
}
