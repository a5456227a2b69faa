// What the library holds: skills, instructions and prompts, as their files say.

export const ITEM_KINDS = ["skill", "instruction", "prompt"] as const;
export type ItemKind = (typeof ITEM_KINDS)[number];

/** It names a folder or a file, so nothing else may get there. */
export const isItemId = (id: string): boolean => /^[a-z0-9][a-z0-9-]*$/.test(id);

/** Where a linked skill really lies, and where it came from. */
export interface SkillPlace {
  kind: "global" | "project" | "plugin";
  /** The folder of the project that it belongs to. */
  project?: string;
  /** A plugin's name and version, or the repository that it was installed from. */
  from?: string;
  license?: string;
  /** The Claude accounts whose plugin holds it. */
  accounts?: string[];
  /** The folder itself, behind all links. */
  real: string;
  /** Where it was found, in words. */
  label: string;
}

/** An item without its further files: all that agents are told of it. */
export interface LibraryText {
  id: string;
  kind: ItemKind;
  name: string;
  description: string;
  body: string;
  /** Where it came from, in words; "built-in" for the app's own. */
  source: string;
  /** A skill's folder in the library, a link where `place` is there. */
  dir: string;
  tokens: { description: number; body: number };
  /** Linked skills only. */
  place?: SkillPlace;
  /** A linked skill whose folder is gone. */
  missing?: true;
}

/** What a skill has beside its text. */
export interface SkillFile {
  /** Below the skill's folder. */
  path: string;
  /** Missing for what is long or no text. */
  tokens?: number;
}

/** An item as the window lists it. */
export interface ListedItem extends LibraryText {
  /** What its folder takes on the disk, once that was measured. */
  size?: { bytes: number; at: number };
  /** A picture's data link. */
  logo?: string;
}

/** What the person can write of an item. */
export interface ItemWords {
  name: string;
  description: string;
  body: string;
}

export interface ItemToSave extends ItemWords {
  kind: ItemKind;
  /** Missing for a new one. */
  id?: string;
  /** How it read when it was opened: what is the same since then stays in the file as it stands. */
  opened?: ItemWords;
}

/**
 * The stored item; or nothing was written, because the file reads otherwise than what was `opened`. To write over it
 * nevertheless, save again with `changed` as what was opened.
 */
export type SaveAnswer = { saved: LibraryText } | { changed: ItemWords };
