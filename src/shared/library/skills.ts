// Skills as other programs keep them: found, installed, linked, and taken away again.
import type { SkillPlace } from "./items";

/** A skill's folder that was found on this computer. */
export interface SkillCandidate extends Omit<SkillPlace, "label"> {
  name: string;
  description: string;
  /** Where it was found, in words. */
  source: string;
  /** The folder as it was reached, through links. */
  dir: string;
}

/** What became of chosen candidates: the ids of the new items, and those that didn't come in. */
export interface Imported {
  added: string[];
  skipped: { name: string; reason: string }[];
}

/** A skill that a repository offers. */
export interface OfferedSkill {
  name: string;
  description: string;
}

export interface Installed extends Imported {
  /** All that the installer put in its place. */
  names: string[];
}

export type TargetId = "claude" | "agy-cli" | "agy-app" | "project-claude" | "project";

/** A folder that another program reads skills from. */
export interface SkillTarget {
  id: TargetId;
  label: string;
  dir: string;
  /** The program, or the project, is there. */
  present: boolean;
}

/** What a target has under a skill's name: the library's skill, something else, or nothing. */
export type LinkState = "linked" | "copy" | "none";

export interface SkillPlaces {
  /** The skills that Claude agents are not given unasked. */
  claudeOff: string[];
  /** Those that Claude finds by itself, under any login or in the open project: they can't be kept from it. */
  claudeOwn: string[];
  targets: SkillTarget[];
  skills: { id: string; states: Partial<Record<TargetId, LinkState>> }[];
  /** All projects that the app knows. */
  projects: { key: string; path: string; name: string }[];
}

/** Where a skill's links are taken away. "keep-global" first makes the links of the programs themselves. */
export type RemovalScope =
  { scope: "project"; folder: string } | { scope: "projects" | "global" | "all" | "keep-global" };

export interface SkillRemovalPlan {
  steps: { action: "link" | "unlink"; target: TargetId; dir: string; label: string }[];
  /** Folders with something else of that name, which stays. */
  left: string[];
}

/** What goes when a skill is deleted. */
export interface SkillDeletePlan {
  id: string;
  name: string;
  files: { path: string; bytes?: number }[];
  links: string[];
  /** How many rules of all playbooks name it. */
  rules: number;
  /** Git knows its files. */
  tracked: boolean;
  /** Why it can't be deleted. */
  refused?: string;
}
