/*
 * Shows usage readings beside the pointer while it is over the tanks of the office. The component
 * keeps what the plant's onHover last handed over, with a position in window coordinates, and null
 * hides the tip. Once rendered, the tip is measured and moved by writing to its style directly, so
 * placing it causes no second render.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { useLimits } from "../state/limits";
import { useAllOpen } from "../state/open";
import { type LimitView, shareLeft } from "../ui/allowance";
import { LimitBoard } from "../usage/LimitBoard";
import type { OfficeWorld } from "../world/OfficeWorld";
import type { PlantViews } from "../world/plant/plant";

interface Over {
  views: PlantViews;
  x: number;
  y: number;
}

const GAP = 14;
const EDGE = 4;

function words({ pct, reset }: LimitView): string {
  if (pct === null) return "no reading yet";
  if (reset === "reset") return "just reset, full again";
  return `${shareLeft(pct)}% left · resets in ${reset}`;
}

/** What the tanks behind the office say, beside the pointer and always whole on the stage. */
export function PlantTip({ office, stage }: { office: OfficeWorld | null; stage: HTMLElement | null }) {
  const [over, setOver] = useState<Over | null>(null);
  const covered = useAllOpen().length > 0;
  const known = useLimits(({ windows }) => windows.length > 0);
  const tip = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!office) return;
    office.life.plant.onHover = setOver;
    // Only onHover changes the state otherwise, so without this a tip would stay up after the
    // office prop turns null.
    return () => setOver(null);
  }, [office]);
  useLayoutEffect(() => {
    if (!tip.current || !stage || !over) return;
    const { left, top, width, height } = stage.getBoundingClientRect();
    const [x, y] = [over.x - left, over.y - top];
    const { offsetWidth: w, offsetHeight: h, style } = tip.current;
    // Beside the pointer if it fits, else on its left. In a stage 800 wide with x 700 and a tip
    // 200 wide, 700 + 14 + 200 is over 796, so left is 700 - 200 - 14 = 486.
    style.left = `${x + GAP + w > width - EDGE ? Math.max(EDGE, x - w - GAP) : x + GAP}px`;
    style.top = `${y + GAP + h > height - EDGE ? Math.max(EDGE, height - h - EDGE) : y + GAP}px`;
  });
  if (!over || covered) return null;
  return (
    <div ref={tip} className="plant-tip" role="tooltip">
      <b>Your usage limits</b>
      {known ? (
        <>
          <p className="note">The tanks show the tightest of each kind; the moons above one are its logins.</p>
          <LimitBoard />
        </>
      ) : (
        <>
          <p>5-hour: {words(over.views.five)}</p>
          <p>Weekly: {words(over.views.week)}</p>
          <small className="smaller">Shared by every agent signed in to your account.</small>
        </>
      )}
    </div>
  );
}
