import type { CommitDetail, CommitEntry, HistoryPage, HistoryRequest } from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import { forks } from "./changes";
import { GitError, git, gitRun, lines, pieces, raw } from "./git";
import { byPath, isPvdPath } from "./lists";
import { ownCommits, type Workplace } from "./ownCommits";
import { hasCommits } from "./repository";
import { commitOnly } from "./sides";
import { parseNameStatus } from "./status";

/** The most commits that one search by git may name. */
const SEARCH_CAP = 200;
const SEARCH_MS = 20_000;

type Page = Required<Pick<HistoryRequest, "limit" | "skip">> &
  Pick<HistoryRequest, "scope" | "search"> & {
    /** Search with git itself, since the whole history of a big repository must not be read. */
    gitSearch?: boolean;
  };

/** A page of 1 to 200 commits from a whole place, whatever a window sent. */
export function clampPage(page: { limit?: unknown; skip?: unknown }): { limit: number; skip: number } {
  const whole = (value: unknown, missing: number) =>
    typeof value === "number" && Number.isFinite(value) ? Math.floor(value) : missing;
  return { limit: Math.min(Math.max(whole(page.limit, 50), 1), 200), skip: Math.max(whole(page.skip, 0), 0) };
}

/** Each commit starts with a NUL, which nothing in it can hold. */
const FIELDS = ["--no-show-signature", "--encoding=UTF-8", "--format=%x00%H%x00%an%x00%ct%x00%s"];
const STATS = ["--no-renames", "--shortstat", "--root", "--relative"];

type LoggedCommit = Omit<CommitEntry, "head" | "local">;

/** Reads what `log` prints with the fields above, with or without short statistics. */
function parseLog(output: string): LoggedCommit[] {
  const fields = output.split("\0").slice(1);
  const commits: LoggedCommit[] = [];
  for (let i = 0; i + 3 < fields.length; i += 4) {
    const [hash, author, time, rest] = fields.slice(i, i + 4) as [string, string, string, string];
    const [subject = "", ...stats] = rest.split("\n");
    const count = (what: RegExp) => Number(what.exec(stats.join("\n"))?.[1] ?? 0);
    commits.push({
      hash,
      short: hash.slice(0, 7),
      subject,
      author,
      at: Number(time) * 1_000,
      files: count(/(\d+) files? changed/),
      added: count(/(\d+) insertions?\(\+\)/),
      deleted: count(/(\d+) deletions?\(-\)/),
    });
  }
  return commits;
}

/** One page of the commits since the branch left its base, or of all there are. */
export async function history(cwd: string, base: string, page: Page): Promise<HistoryPage> {
  const others = page.scope === "all" ? [] : await forks(cwd, base);
  const range = ["HEAD", ...others.map((commit) => `^${commit}`)];
  const { limit, skip } = page;
  const search = page.search?.trim();

  let found: LoggedCommit[];
  let total: number;
  let isCut = false;
  if (search) {
    const all = async () => ({ hashes: await matching(cwd, range, search), isCut: false });
    const { hashes, ...rest } = await (page.gitSearch ? searchHashes(cwd, search, SEARCH_MS) : all());
    isCut = rest.isCut;
    const sorted = page.gitSearch ? await newestFirst(cwd, hashes) : hashes;
    found = await commitsOf(cwd, sorted.slice(skip, skip + limit));
    total = hashes.length;
  } else {
    const log = raw(cwd, "log", ...FIELDS, ...STATS, `--max-count=${limit}`, `--skip=${skip}`, ...range, "--");
    [found, total] = await Promise.all([
      log.then(parseLog),
      git(cwd, "rev-list", "--count", ...range, "--").then(Number),
    ]);
  }

  const [head, local] = await Promise.all([
    git(cwd, "rev-parse", "HEAD"),
    git(cwd, "rev-list", "@{upstream}..HEAD", "--").then(lines, () => []),
  ]);
  const unpushed = new Set(local);
  return {
    commits: found.map((commit) => ({ ...commit, head: commit.hash === head, local: unpushed.has(commit.hash) })),
    total,
    more: total > skip + limit,
    ...(isCut && { isCut }),
  };
}

/** The commits of a range whose subject or author holds the text, or whose id begins with it. */
async function matching(cwd: string, range: string[], text: string): Promise<string[]> {
  const wanted = text.toLowerCase();
  return parseLog(await raw(cwd, "log", ...FIELDS, ...range, "--"))
    .filter(
      ({ hash, subject, author }) =>
        subject.toLowerCase().includes(wanted) || author.toLowerCase().includes(wanted) || hash.startsWith(wanted),
    )
    .map(({ hash }) => hash);
}

/** The commits whose message or author holds the text, as git finds them, and the one that has it as its id. */
export async function searchHashes(
  cwd: string,
  text: string,
  timeoutMs: number,
): Promise<{ hashes: string[]; isCut: boolean }> {
  const found = new Set<string>();
  let isCut = false;
  for (const field of ["grep", "author"]) {
    // Git compares the text with what it would print, which a setting may have in another encoding.
    const search = ["log", "--encoding=UTF-8", "--no-show-signature", "-i", "-F", `--${field}=${text}`];
    const most = [`--max-count=${SEARCH_CAP}`, "--format=%H", "HEAD", "--"];
    try {
      const hashes = lines((await gitRun(cwd, [...search, ...most], { timeoutMs })).stdout);
      for (const hash of hashes) found.add(hash);
      isCut ||= hashes.length === SEARCH_CAP;
    } catch (error) {
      if (error instanceof GitError && error.reason === "timeout") {
        throw new Refusal("The search took too long and was stopped; try a longer word.");
      }
    }
  }
  if (/^[0-9a-f]{4,64}$/i.test(text)) {
    const hash = await git(cwd, "rev-parse", "--verify", "--quiet", `${text}^{commit}`).catch(() => "");
    if (hash) found.add(hash);
  }
  return { hashes: [...found], isCut };
}

async function newestFirst(cwd: string, hashes: string[]): Promise<string[]> {
  if (hashes.length === 0) return [];
  return lines(await git(cwd, "log", "--no-walk=sorted", "--no-show-signature", "--format=%H", ...hashes, "--"));
}

async function commitsOf(cwd: string, hashes: string[]): Promise<LoggedCommit[]> {
  if (hashes.length === 0) return [];
  return parseLog(await raw(cwd, "log", "--no-walk=unsorted", ...FIELDS, ...STATS, ...hashes, "--"));
}

/** The history of a folder in which an agent works in place. */
export async function inPlaceHistory(cwd: string, page: Page, hiredAt?: number): Promise<HistoryPage> {
  if (!(await hasCommits(cwd))) return { commits: [], total: 0, more: false };
  const found = await history(cwd, "", { ...page, scope: "all", gitSearch: true });
  if (!hiredAt) return found;
  const count = await git(cwd, "rev-list", "--count", `--since=${gitTime(hiredAt)}`, "HEAD", "--");
  return { ...found, sinceHire: { at: hiredAt, count: Number(count) } };
}

export async function commitDetail(cwd: string, hash: string): Promise<CommitDetail> {
  const commit = commitOnly(hash);
  const message = ["--no-show-signature", "--encoding=UTF-8", "--format=%an%x00%ct%x00%s%x00%b"];
  const changed = ["-z", "--name-status", "--no-renames", "--root", "--relative", "--no-show-signature", "--format="];
  const [text, names] = await Promise.all([
    raw(cwd, "show", "-s", ...message, commit, "--"),
    raw(cwd, "show", ...changed, commit, "--"),
  ]);
  const [author = "", time, subject = "", body = ""] = text.split("\0");
  const files = parseNameStatus(names)
    .filter(({ path }) => !isPvdPath(path))
    .sort(byPath);
  return { author, at: Number(time) * 1_000, subject, body: body.trim(), files };
}

/** The last commits that somebody made there since a time, and the files that they touched; nothing outside a repository. */
export async function commitsSince(
  place: Workplace,
  sinceMs: number,
): Promise<{ commits: { sha: string; subject: string }[]; files: string[] }> {
  try {
    const own = await ownCommits(place, [`--since=${gitTime(sinceMs)}`, "HEAD"]);
    if (own.length === 0) return { commits: [], files: [] };
    const last = ["--no-walk=unsorted", ...own.slice(0, 20), "--"];
    const log = ["log", "--no-show-signature", "--encoding=UTF-8"];
    const [commits, names] = await Promise.all([
      raw(place.cwd, ...log, "--format=%h%x00%s", ...last),
      raw(place.cwd, ...log, "-z", "--name-only", "--root", "--relative", "--format=", ...last),
    ]);
    return {
      commits: lines(commits).map((row) => {
        const [sha = "", subject = ""] = row.split("\0");
        return { sha, subject };
      }),
      files: [...new Set(pieces(names))],
    };
  } catch {
    return { commits: [], files: [] };
  }
}

/** A time in ms as git reads it, in whole seconds. */
const gitTime = (ms: number): string => new Date(ms).toISOString().replace(/\.\d+Z$/, "Z");
