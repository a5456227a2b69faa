import { hash, type Role } from "./sprites";

/** Character to 24-bit colour; a character without one is transparent. */
export type Colors = Readonly<Record<string, number>>;

export const INK = 0x14111c;

const HAIR = [0x2b2230, 0x5a3a28, 0x8a5430, 0xc98a3c, 0xe8c468, 0xb8452f, 0x7a4f8c, 0x3f6f78, 0xb9b4c0];
const SKIN = [0xf8d4b4, 0xecb78c, 0xd09464, 0xa86c44, 0x7c4c34];
const HOODIE = [0x3f9a5c, 0x3d7fd0, 0xd0524c, 0x8a5ac8, 0xe0983a, 0x2fa0a0, 0xd8628f];
const SUIT = [0x3a4468, 0x4e3c5e, 0x2f5a56];
const TEE = [0xe8d8b0, 0x8fc8a0, 0xf0a878, 0x9cc0e8, 0xe6a0b8];

/** Multiplies each channel; above 1 it lightens. */
export function shade(color: number, factor: number): number {
  const channel = (shift: number) => Math.min(255, Math.round(((color >> shift) & 255) * factor)) << shift;
  return channel(16) | channel(8) | channel(0);
}

export function mix(a: number, b: number, share: number): number {
  const channel = (shift: number) =>
    Math.round(((a >> shift) & 255) * (1 - share) + ((b >> shift) & 255) * share) << shift;
  return channel(16) | channel(8) | channel(0);
}

interface Person {
  hair: number;
  skin: number;
  clothes: number;
  trousers: number;
}

/** The colours of anybody's figure, with those of what only some wear. */
export const personColors = ({ hair, skin, clothes, trousers }: Person, more: Colors) => ({
  o: 0x1a1522,
  h: hair,
  H: shade(hair, 0.72),
  j: mix(hair, 0xffffff, 0.28),
  s: skin,
  S: shade(skin, 0.84),
  b: mix(skin, 0xe0485a, 0.3),
  e: 0x1a1522,
  i: skin,
  c: clothes,
  C: shade(clothes, 0.74),
  p: trousers,
  P: shade(trousers, 0.75),
  k: 0x2a2024,
  ...more,
});

/** The colours of an agent's figure: what it wears follows from its role, which of them from its key. */
export function paletteFor(key: string, role: Role): Colors & { c: number } {
  const n = hash(key);
  const hair = HAIR[(n >>> 4) % HAIR.length]!;
  const skin = SKIN[(n >>> 9) % SKIN.length]!;
  const wardrobe = role === "boss" ? SUIT : role === "intern" ? TEE : HOODIE;
  const clothes = wardrobe[(n >>> 13) % wardrobe.length]!;
  const trousers = role === "boss" ? shade(clothes, 0.85) : 0x2d3552;
  return personColors(
    { hair, skin, clothes, trousers },
    {
      a: role === "boss" ? 0xc8303e : role === "intern" ? 0x2f5fd0 : 0xf0f0f4,
      A: 0x2f5fd0,
      g: 0xf2c230,
      l: 0xf4f4f8,
      w: 0xf4f4f8,
    },
  );
}
