import { memo, useEffect, useRef } from "react";

const WIDTH = 32;
const HEIGHT = 18;
const INK = "#08070c";
const RUGS = ["#3b5b8a", "#7a3b4a", "#3f6b57", "#6b4f8f", "#8a6b2e"];
const DESKS = [5, 11].flatMap((y) => [2, 9, 16, 23].map((x) => [x, y] as const));

/** Always the same for the same path: where the windows are lit, and the rug. */
function seedOf(path: string): number {
  let seed = 7;
  for (const char of path) seed = (Math.imul(seed, 31) + char.charCodeAt(0)) >>> 0;
  return seed;
}

type Fill = (color: string, x: number, y: number, w: number, h: number) => void;

function draw(fill: Fill, path: string, agents: number): void {
  const seed = seedOf(path);
  for (let y = 0; y < HEIGHT; y++) fill(y % 2 ? "#7a4c2b" : "#8e5b34", 0, y, WIDTH, 1);
  fill("#2c3350", 0, 0, WIDTH, 3);
  fill(INK, 0, 3, WIDTH, 1);
  fill("#f2c230", 2 + (seed % 24), 1, 3, 2);
  fill("#6ad0e0", 2 + ((seed >>> 5) % 24), 1, 3, 2);
  fill(RUGS[seed % RUGS.length]!, 6, 8, 20, 3);
  DESKS.forEach(([x, y], i) => {
    fill(INK, x, y, 6, 3);
    fill("#b07a46", x + 1, y + 1, 4, 1);
    fill(i < agents ? "#6ad0e0" : "#3a3850", x + 2, y, 2, 1);
  });
}

/** A project's floor of the office: a desk is lit for each of its agents. */
export const FloorThumb = memo(function FloorThumb({ path, agents }: { path: string; agents: number }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const context = canvas.current!.getContext("2d")!;
    const fill: Fill = (color, ...box) => {
      context.fillStyle = color;
      context.fillRect(...box);
    };
    draw(fill, path, agents);
  }, [path, agents]);
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a picture takes no focus
  return <canvas ref={canvas} className="floor-thumb" width={WIDTH} height={HEIGHT} aria-hidden="true" />;
});
