import { Rectangle, Texture } from "pixi.js";
import { canvasOf } from "../pixel/canvas";
import { crispTexture } from "./surface";

/** A picture that was worked out, or drawn. */
export type Painted = ImageData | HTMLCanvasElement;

const SIDE = 512;

interface Sheet {
  canvas: HTMLCanvasElement;
  whole: Texture;
  /** Painted on since the renderer got it. */
  changed: boolean;
}

interface Cell {
  sheet: Sheet;
  x: number;
  y: number;
}

/** Cells of one size on large canvases. */
class Cells {
  readonly sheets: Sheet[] = [];
  private readonly free: Cell[] = [];
  private readonly taken = new Map<Texture, Cell>();

  constructor(
    private readonly w: number,
    private readonly h: number,
  ) {}

  /** A cell's last row and column stay empty, so that no neighbour shows at an edge. */
  fits({ width, height }: Painted): boolean {
    return width < this.w && height < this.h;
  }

  put(picture: Painted): Texture {
    if (!this.free.length) this.addSheet();
    const cell = this.free.pop()!;
    const { sheet, x, y } = cell;
    const context = sheet.canvas.getContext("2d")!;
    context.clearRect(x, y, this.w, this.h);
    if (picture instanceof ImageData) context.putImageData(picture, x, y);
    else context.drawImage(picture, x, y);
    sheet.changed = true;
    const frame = new Rectangle(x, y, picture.width, picture.height);
    const texture = new Texture({ source: sheet.whole.source, frame });
    this.taken.set(texture, cell);
    return texture;
  }

  remove(texture: Texture): boolean {
    const cell = this.taken.get(texture);
    if (!cell) return false;
    this.taken.delete(texture);
    this.free.push(cell);
    texture.destroy();
    return true;
  }

  private addSheet(): void {
    const canvas = document.createElement("canvas");
    canvas.width = SIDE;
    canvas.height = SIDE;
    const sheet = { canvas, whole: crispTexture(canvas), changed: false };
    this.sheets.push(sheet);
    for (let y = SIDE - this.h; y >= 0; y -= this.h)
      for (let x = SIDE - this.w; x >= 0; x -= this.w) this.free.push({ sheet, x, y });
  }
}

const SIZES = [new Cells(32, 32), new Cells(128, 16), new Cells(128, 72)];

/**
 * Pictures that lie together on one sheet are drawn in one go, and a figure that takes its next step doesn't make the
 * renderer begin anew. Large ones stand alone.
 */
export function sheetTexture(picture: Painted): Texture {
  const cells = SIZES.find((size) => size.fits(picture));
  if (cells) return cells.put(picture);
  return crispTexture(picture instanceof ImageData ? canvasOf(picture) : picture);
}

export function freeTexture(texture: Texture): void {
  if (!SIZES.some((cells) => cells.remove(texture))) texture.destroy(true);
}

/** Gives the renderer what was painted since the last frame: each sheet once, however many pictures are new. */
export function uploadSheets(): void {
  for (const { sheets } of SIZES)
    for (const sheet of sheets)
      if (sheet.changed) {
        sheet.changed = false;
        sheet.whole.source.update();
      }
}
