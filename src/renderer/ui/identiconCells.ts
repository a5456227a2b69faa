// A small picture of a name, the same every time.

/** The colour tokens an identicon takes. */
const IDENTICON_COLORS = [
  "--accent",
  "--think",
  "--violet",
  "--ok-text",
  "--claude",
  "--danger-text",
  "--accent-hot",
  "--danger-hot",
].map((token) => `var(${token})`);

function fnv1a(text: string): number {
  let hash = 2166136261;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619) >>> 0;
  return hash;
}

/** Five rows of five cells, mirrored, and their colour. */
export function identicon(name: string): { cells: boolean[]; color: string } {
  const key = name.trim().toLowerCase();
  const bits = fnv1a(`${key}#`) || 1;
  const half = Array.from({ length: 15 }, (_, i) => (bits & (1 << i)) !== 0);
  if (half.filter(Boolean).length < 4) for (let y = 0; y < 5; y++) half[3 * y] = true;
  const cells = Array.from({ length: 25 }, (_, i) => {
    const x = i % 5;
    return half[3 * Math.floor(i / 5) + (x < 3 ? x : 4 - x)]!;
  });
  return { cells, color: IDENTICON_COLORS[fnv1a(key) % IDENTICON_COLORS.length]! };
}
