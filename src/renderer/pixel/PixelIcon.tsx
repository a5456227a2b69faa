/*
 * Draws small icons as SVG from rows of bits. `draw` turns a sheet into one path with a unit
 * square for each set bit, `drawn` keeps the result by name, and `PixelIcon` enlarges it through
 * width and height while the view box stays in single pixels.
 */
import { whole } from "../ui/device";

/** One pair of hex digits a row, the leftmost pixel first. */
const SHEETS = {
  plus: "18 18 18 FF FF 18 18 18",
  send: "18 3C 7E FF 18 18 18 18",
  stop: "00 7E 7E 7E 7E 7E 7E 00",
  dots: "00 00 00 DB DB 00 00 00",
  back: "10 30 7F 30 10 00 00 00",
  dash: "00 00 00 7E 7E 00 00 00",
  agent: "18 18 7E DB FF FF 7E 24",
  command: "FF 81 A1 91 A6 81 FF 00",
  you: "3C 3C 3C 18 7E FF FF 81",
  review: "78 84 84 84 78 06 03 01",
  clone: "F8 88 88 F8 3E 22 22 3E",
  book: "7C C6 D6 C6 D6 C6 7C 00",
  tools: "38 48 58 30 18 0C 06 02",
  handoff: "00 08 0C FE 0C 08 00 00",
  group: "EE EE EE 00 EE EE EE 00",
  flag: "80 FC FE FC 80 80 80 80",
  restart: "3C 43 83 81 81 82 44 38",
  pencil: "06 0E 1C 38 70 E0 C0 00",
  tag: "FC 84 B4 84 FC 00 00 00",
  x: "C3 E7 7E 3C 3C 7E E7 C3",
  chevron: "82 44 28 10",
  expand: "E7 81 81 00 00 81 81 E7",
  shrink: "00 66 42 00 00 42 66 00",
  check: "02 06 8C D8 70 20 00 00",
  play: "40 60 70 78 70 60 40 00",
  optional: "66 81 81 00 00 81 81 66",
  skip: "90 48 24 12 24 48 90 00",
} as const;

export type PixelIconName = keyof typeof SHEETS;

interface Icon {
  width: number;
  height: number;
  path: string;
}

function draw(name: PixelIconName): Icon {
  const rows = SHEETS[name].split(" ").map((row) => Number.parseInt(row, 16));
  // Only the chevron is seven columns wide; a bit set in its eighth would not be drawn.
  const width = name === "chevron" ? 7 : 8;
  let path = "";
  rows.forEach((row, y) => {
    // The mask walks from the left: x 0 tests 0x80 and x 7 tests 0x01. A set bit at x 3 in row 2
    // adds `M3 2h1v1h-1z`, a closed square of one unit.
    for (let x = 0; x < width; x++) if (row & (0x80 >> x)) path += `M${x} ${y}h1v1h-1z`;
  });
  return { width, height: rows.length, path };
}

/**
 * Shared by all icons on the page and never emptied. The scale isn't part of an entry, so one per
 * name serves every size, and the map can't outgrow the sheets.
 */
const drawn = new Map<PixelIconName, Icon>();

/** A small picture of pixels in the colour of the text around it; `scale` is the size of one of them. */
export function PixelIcon({ name, scale = 2 }: { name: PixelIconName; scale?: number }) {
  const icon = drawn.get(name) ?? draw(name);
  drawn.set(name, icon);
  const { width, height, path } = icon;
  const pixel = whole(scale);
  return (
    <svg
      width={width * pixel}
      height={height * pixel}
      viewBox={`0 0 ${width} ${height}`}
      fill="currentColor"
      shapeRendering="crispEdges"
      aria-hidden="true"
    >
      <path d={path} />
    </svg>
  );
}
