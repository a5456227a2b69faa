// Roles: the built-in crew, the definition files of a project and of the person, and those saved from the hire form.
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../shared/clean";
import { readHeader } from "../../shared/markdownHeader";
import type { NewRole, Role } from "../../shared/projects";
import { Refusal } from "../../shared/refusal";
import { BUILT_IN_ROLES } from "../../shared/roles";
import { recordOf, text } from "../base/fields";
import { isFolder, readClean, readPlainFile, writeJson } from "../base/files";

const MAX_BLURB = 160;
const MAX_INSTRUCTIONS = 6000;

interface RolesDeps {
  file: string;
  /** The config folder of the person's own login. */
  ownHome(): string;
  /** The model names a definition file may ask for. */
  models: readonly string[];
}

export type Roles = ReturnType<typeof createRoles>;

export function createRoles({ file, ownHome, models }: RolesDeps) {
  const saved = () => readClean(file, rolesIn);
  return {
    list: async (folder?: string) => [
      ...BUILT_IN_ROLES,
      ...(folder && isFolder(folder)
        ? [
            ...(await readAgents(definitions(folder), "project", models)),
            ...(await readAgents(join(ownHome(), "agents"), "your", models)),
          ]
        : []),
      ...saved(),
    ],
    save(given: NewRole) {
      const title = String(given.title ?? "")
        .trim()
        .slice(0, 40);
      if (!title) throw new Refusal("Give the role a name.");
      const role: Role = {
        id: `saved:${slugOf(title)}`,
        title,
        blurb: String(given.blurb ?? "").slice(0, MAX_BLURB),
        source: "saved",
        ...(given.nameHint && { nameHint: String(given.nameHint) }),
        options: { ...(isRecord(given.options) && given.options), role: title },
      };
      writeJson(file, [...saved().filter(({ id }) => id !== role.id), role]);
      return role;
    },
    delete: (id: string) =>
      writeJson(
        file,
        saved().filter((role) => role.id !== id),
      ),
  };
}

const isRole = recordOf({ id: text, title: text, blurb: text, options: isRecord });
const rolesIn = (list: unknown): Role[] => (Array.isArray(list) ? list.filter(isRole) : []);

const definitions = (folder: string) => join(folder, ".claude", "agents");

/** Letters and digits of every script count, and a title of signs alone stands for itself: no two share an id by accident. */
function slugOf(title: string): string {
  const slug = title
    .normalize("NFC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, "-")
    .replace(/^-|-$/g, "");
  return slug || title;
}

/** The roles that a folder of definition files describes. */
async function readAgents(folder: string, source: "project" | "your", models: readonly string[]): Promise<Role[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(".md")).sort();
  const texts = await Promise.all(names.map((name) => readPlainFile(join(folder, name))));
  return texts.flatMap((text, at) => {
    if (text === null) return [];
    const { fields, body } = readHeader(text);
    const name = fields.get("name") || names[at]!.slice(0, -".md".length);
    const model = fields.get("model");
    const options: Role["options"] = { role: name };
    if (model && models.includes(model)) options.model = model;
    if (body.trim()) options.instructions = body.trim().slice(0, MAX_INSTRUCTIONS);
    const blurb = (fields.get("description") ?? "").slice(0, MAX_BLURB);
    return [{ id: `${source}:${name}`, title: name, blurb, source, options }];
  });
}
