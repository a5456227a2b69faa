// QR codes for short links: bytes only, the lowest error correction, always the same mask.

interface Version {
  /** Data codewords. */
  data: number;
  /** Error-correction codewords of each block. */
  check: number;
  blocks: number;
  /** Where the alignment pattern has its centre; the first version has none. */
  centre?: number;
}

const VERSIONS: readonly Version[] = [
  { data: 19, check: 7, blocks: 1 },
  { data: 34, check: 10, blocks: 1, centre: 18 },
  { data: 55, check: 15, blocks: 1, centre: 22 },
  { data: 80, check: 20, blocks: 1, centre: 26 },
  { data: 108, check: 26, blocks: 1, centre: 30 },
  { data: 136, check: 18, blocks: 2, centre: 34 },
];
/** The lowest error correction and the first mask, with their own check bits. */
const FORMAT = 0x77c4;

/** A product in the field of 256 elements that the codes are counted in. */
function mul(a: number, b: number): number {
  let product = 0;
  for (let bit = 7; bit >= 0; bit--) {
    product = (product << 1) ^ (product & 0x80 ? 0x11d : 0);
    if ((b >> bit) & 1) product ^= a;
  }
  return product;
}

/** The Reed–Solomon codewords by which a reader mends what it misread. */
export function rsRemainder(data: readonly number[], degree: number): number[] {
  // The product of (x − 2^i), without its leading 1, the highest power first
  let generator = [...Array(degree - 1).fill(0), 1];
  for (let i = 0, root = 1; i < degree; i++, root = mul(root, 2)) {
    generator = generator.map((each, at) => mul(each, root) ^ (generator[at + 1] ?? 0));
  }
  let rest: number[] = Array(degree).fill(0);
  for (const byte of data) {
    const factor = byte ^ rest[0]!;
    rest = generator.map((each, at) => (rest[at + 1] ?? 0) ^ mul(each, factor));
  }
  return rest;
}

function codewords(bytes: Uint8Array, { data, check, blocks }: Version): number[] {
  const bits = [0, 1, 0, 0];
  for (const byte of [bytes.length, ...bytes]) for (let bit = 7; bit >= 0; bit--) bits.push((byte >> bit) & 1);
  // Half a byte ends the text, and fills its last byte.
  bits.push(0, 0, 0, 0);
  const all: number[] = [];
  for (let at = 0; at < bits.length; at += 8) all.push(Number.parseInt(bits.slice(at, at + 8).join(""), 2));
  for (let pad = 0xec; all.length < data; pad ^= 0xec ^ 0x11) all.push(pad);

  const each = data / blocks;
  const parts = Array.from({ length: blocks }, (_, block) => all.slice(block * each, (block + 1) * each));
  const woven = (lists: number[][]) => lists[0]!.flatMap((_, at) => lists.map((list) => list[at]!));
  return [...woven(parts), ...woven(parts.map((part) => rsRemainder(part, check)))];
}

/** Rows of a square picture; true is a dark module. Around it belongs a light margin. */
export function qrMatrix(text: string): boolean[][] {
  const bytes = new TextEncoder().encode(text);
  const number = VERSIONS.findIndex(({ data }) => data - 2 >= bytes.length);
  const version = VERSIONS[number];
  if (!version) throw new Error("That text is too long for the code.");
  const size = 21 + 4 * number;
  const rows: (boolean | undefined)[][] = Array.from({ length: size }, () => Array(size).fill(undefined));
  const set = (x: number, y: number, dark: boolean) => {
    if (x >= 0 && y >= 0 && x < size && y < size) rows[y]![x] = dark;
  };
  /** Rings around a centre, dark but for those at the given distances. */
  const rings = (x: number, y: number, reach: number, light: readonly number[]) => {
    for (let dy = -reach; dy <= reach; dy++) {
      for (let dx = -reach; dx <= reach; dx++) {
        set(x + dx, y + dy, !light.includes(Math.max(Math.abs(dx), Math.abs(dy))));
      }
    }
  };

  for (let i = 0; i < size; i++) {
    set(i, 6, i % 2 === 0);
    set(6, i, i % 2 === 0);
  }
  rings(3, 3, 4, [2, 4]);
  rings(size - 4, 3, 4, [2, 4]);
  rings(3, size - 4, 4, [2, 4]);
  if (version.centre) rings(version.centre, version.centre, 2, [1]);
  for (let i = 0; i < 15; i++) {
    const dark = ((FORMAT >> i) & 1) === 1;
    if (i < 8) set(8, i < 6 ? i : i + 1, dark);
    else set(i === 8 ? 7 : 14 - i, 8, dark);
    if (i < 8) set(size - 1 - i, 8, dark);
    else set(8, size - 15 + i, dark);
  }
  set(8, size - 8, true);

  // The rest fills in columns of two, from the right edge, up and down in turn; the column of the timing is left out.
  const words = codewords(bytes, version);
  let bit = 0;
  let up = true;
  for (let right = size - 1; right > 0; right -= 2, up = !up) {
    if (right === 6) right = 5;
    for (let step = 0; step < size; step++) {
      const y = up ? size - 1 - step : step;
      for (const x of [right, right - 1]) {
        if (rows[y]![x] !== undefined) continue;
        const word = words[bit >> 3];
        const one = word !== undefined && ((word >> (7 - (bit & 7))) & 1) === 1;
        // What is left over at the end stays light.
        rows[y]![x] = word !== undefined && one !== ((x + y) % 2 === 0);
        bit++;
      }
    }
  }
  return rows as boolean[][];
}
