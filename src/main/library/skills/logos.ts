// A small picture for each skill: its plugin's icon, or the face of the GitHub account that it was installed from.
import { lstat, mkdir, open, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { isItemId, type SkillPlace } from "../../../shared/library/items";

const MAX_BYTES = 200_000;
const PATIENCE_MS = 8_000;
const PNG = Buffer.from("89504e470d0a1a0a", "hex");
const ENDINGS = new Map([
  ["image/png", "png"],
  ["image/jpeg", "jpg"],
]);
const REPOSITORY = /^(?:(?:https:\/\/)?github\.com\/)?([a-z\d][a-z\d-]{0,38})\/[\w.-]+?(?:\.git)?\/?$/i;

export type Fetch = typeof fetch;

/** The account that a skill was installed from; nothing for a plugin's name or a path. */
const githubOwner = (from: string): string | undefined => REPOSITORY.exec(from)?.[1];

/** The icon of the plugin around a skill. */
async function pluginIcon(skill: string): Promise<string | undefined> {
  let folder = skill;
  for (let up = 0; up <= 3; up++) {
    const icon = join(folder, ".claude-plugin", "icon.png");
    if (await lstat(icon).catch(() => undefined)) return icon;
    folder = dirname(folder);
  }
  return undefined;
}

async function isPng(path: string): Promise<boolean> {
  const entry = await lstat(path);
  if (!entry.isFile() || entry.size > MAX_BYTES) return false;
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(PNG.length), 0, PNG.length, 0);
    return buffer.equals(PNG);
  } finally {
    await file.close();
  }
}

/** `folder` keeps the pictures, named by their skills' ids. */
export function createLogos(folder: string, ask: Fetch = fetch) {
  const file = (id: string, ending: string) => join(folder, `${id}.${ending}`);

  async function keep(id: string, ending: string, picture: Uint8Array): Promise<true> {
    await mkdir(folder, { recursive: true });
    for (const old of ["png", "jpg", "none"]) await rm(file(id, old), { force: true });
    await writeFile(file(id, ending), picture);
    return true;
  }

  async function fromGithub(id: string, owner: string): Promise<boolean> {
    const answer = await ask(`https://github.com/${owner}.png?size=64`, { signal: AbortSignal.timeout(PATIENCE_MS) });
    const [type = ""] = (answer.headers.get("content-type") ?? "").split(";");
    const ending = ENDINGS.get(type.trim());
    if (!answer.ok || !ending || Number(answer.headers.get("content-length")) > MAX_BYTES) {
      await answer.body?.cancel();
      return false;
    }
    const picture = await read(answer);
    return picture !== undefined && keep(id, ending, picture);
  }

  /** Whether the skill has a picture now. Only a plugin's skill is looked at again after a miss, but for `force`. */
  async function find(id: string, place: SkillPlace, force = false): Promise<boolean> {
    if (!isItemId(id)) return false;
    const kept = await readdir(folder).catch((): string[] => []);
    if (!force && kept.some((name) => name === `${id}.png` || name === `${id}.jpg`)) return true;
    if (!force && kept.includes(`${id}.none`)) return false;
    if (place.kind === "plugin") {
      const icon = await pluginIcon(place.real);
      return icon !== undefined && (await isPng(icon)) && keep(id, "png", await readFile(icon));
    }
    const owner = githubOwner(place.from ?? "");
    if (!owner) return false;
    if (await fromGithub(id, owner).catch(() => false)) return true;
    await mkdir(folder, { recursive: true });
    await writeFile(file(id, "none"), String(Date.now()));
    return false;
  }

  return {
    find: (id: string, place: SkillPlace, force?: boolean) => find(id, place, force).catch(() => false),
    /** The kept pictures as data links, by their skills' ids. */
    async all(): Promise<Map<string, string>> {
      const names = await readdir(folder).catch((): string[] => []);
      const read = names.map(async (name): Promise<[string, string][]> => {
        const [, id, ending] = /^(.+)\.(png|jpg)$/.exec(name) ?? [];
        const picture = id && (await readFile(join(folder, name), "base64").catch(() => undefined));
        return picture ? [[id, `data:image/${ending === "png" ? "png" : "jpeg"};base64,${picture}`]] : [];
      });
      return new Map((await Promise.all(read)).flat());
    },
  };
}

/** The body, unless it is larger than any picture may be. */
async function read(answer: Response): Promise<Uint8Array | undefined> {
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of answer.body ?? []) {
    size += part.length;
    if (size > MAX_BYTES) return undefined;
    parts.push(part);
  }
  return Buffer.concat(parts);
}
