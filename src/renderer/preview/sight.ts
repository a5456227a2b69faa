// The three sizes in which a page is looked at, and how its picture fits into the tab.
import type { PreviewSight, PreviewSize } from "../../shared/preview";
import type { IconName } from "../ui/icons";

export interface Device {
  id: "desktop" | "tablet" | "phone";
  label: string;
  icon: IconName;
  tip: string;
  /** A desktop page is at least so wide; the others have just that size. */
  size: PreviewSize;
}

export const DEVICES: readonly Device[] = [
  {
    id: "desktop",
    label: "Desktop",
    icon: "desktop",
    tip: "The page as in a large window",
    size: { width: 1024, height: 0 },
  },
  { id: "tablet", label: "Tablet", icon: "tablet", tip: "The page as on a tablet", size: { width: 768, height: 1024 } },
  { id: "phone", label: "Mobile", icon: "phone", tip: "The page as on a phone", size: { width: 390, height: 844 } },
];

/** The size of the page that fills the tab's room. */
export function sightFor(device: Device, room: PreviewSize, dots: number): PreviewSight {
  const desktop = device.id === "desktop";
  const width = desktop ? Math.max(device.size.width, Math.floor(room.width)) : device.size.width;
  const fit = Math.min(1, room.width / width);
  const tall = Math.max(200, Math.floor(room.height / fit));
  const height = desktop ? tall : Math.min(device.size.height, tall);
  return { width, height, scale: Math.max(1, dots * fit), touch: !desktop };
}

/** How much of its size the picture has in that room; it never grows. */
export const fitOf = (page: PreviewSize, room: PreviewSize): number =>
  Math.min(1, room.width / page.width, room.height / page.height);

export const sameSize = (a: PreviewSize, b: PreviewSize): boolean => a.width === b.width && a.height === b.height;
