import { BOSS_OUTFIT, CAP, CROWN, HOOD, INTERN_OUTFIT, SENIOR_OUTFIT } from "./clothes";
import { BODY, HAIR, LEGS } from "./figure";

/** A picture: text rows of equal length, one character a pixel, each letter a colour role, "." transparent. */
export type PixelRows = readonly string[];
export type View = "front" | "back" | "side";
export type Pose = "stand" | "walk1" | "walk2" | "sit";
export type Role = "senior" | "boss" | "intern";

const OUTFIT = { senior: SENIOR_OUTFIT, boss: BOSS_OUTFIT, intern: INTERN_OUTFIT };

/** 32-bit FNV-1a over characters; an agent's look follows from its key alone, so it is the same everywhere. */
export function hash(key: string): number {
  let value = 2166136261;
  for (const char of key) value = Math.imul(value ^ char.charCodeAt(0), 16777619);
  return value >>> 0;
}

/** Hair that falls over a hood instead of under it. */
const LONG_HAIR = "hHj";

/** Lays a layer over a picture from a given row; "." and empty rows leave the picture as it was, `keep` its letters. */
export function stamp(base: PixelRows, layer: PixelRows, top: number, keep = ""): string[] {
  return base.map((row, y) => {
    const over = layer[y - top];
    if (!over) return row;
    let out = "";
    for (let x = 0; x < row.length; x++) {
      const stays = over[x] === undefined || over[x] === "." || keep.includes(row[x]!);
      out += stays ? row[x] : over[x];
    }
    return out;
  });
}

/** Head, torso and legs under one of the hair styles, before anyone's clothes. */
export function undressed(hair: number, view: View, pose: Pose): string[] {
  const side = view === "side";
  const legs = view === "back" && pose === "sit" ? LEGS.back.sit : LEGS[side ? "side" : "front"][pose];
  return stamp([...BODY[side ? 1 : 0]!, ...legs], HAIR[view][hair % HAIR[view].length]!, 0);
}

export function bodyPixels(key: string, view: View, pose: Pose): string[] {
  return undressed(hash(key), view, pose);
}

export function characterPixels(key: string, role: Role, view: View, pose: Pose): string[] {
  let rows = bodyPixels(key, view, pose);
  if (role === "intern") rows = stamp(rows, CAP[view], 0);
  if (role === "boss") rows = stamp(rows, CROWN[view], 0);
  if (role === "senior") rows = stamp(rows, HOOD[view], 10, LONG_HAIR);
  rows = stamp(rows, OUTFIT[role][view], 12);
  return view === "back" ? rows.map((row, y) => (y < 12 ? row.replaceAll("e", "h") : row)) : rows;
}
