// Where the draft's bar stands once the person has moved it.
import { recordIn } from "../../../shared/clean";
import { drop, keep, recall } from "../../ui/memory";

const KEY = "qm.modBarSpot";
/** So much of the bar's width always stays inside the window, and of its height: it can be dragged back. */
const HANDLE = 80;
const HEAD = 40;

export interface Place {
  x: number;
  y: number;
}
interface Size {
  width: number;
  height: number;
}

const between = (least: number, value: number, most: number) => Math.round(Math.min(Math.max(value, least), most));

export function clampBar({ x, y }: Place, bar: Size, room: Size): Place {
  const left = HANDLE - bar.width;
  return {
    x: between(left, x, Math.max(left, room.width - HANDLE)),
    y: between(0, y, Math.max(0, room.height - HEAD)),
  };
}

export function readBar(stored: string | null | undefined): Place | undefined {
  const { x, y } = recordIn(stored ?? "") as Partial<Place>;
  return Number.isFinite(x) && Number.isFinite(y) ? { x: x!, y: y! } : undefined;
}

export const storedPlace = () => readBar(recall(KEY));
export const storePlace = (place: Place | undefined) => (place ? keep(KEY, JSON.stringify(place)) : drop(KEY));
