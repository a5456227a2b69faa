/*
 * Draws an agent's figure on a small canvas and redraws it on a clock while it is in motion. The
 * activity is reduced to a mood first, so the drawing starts anew only when the mood changes, not
 * with every new activity. For a still figure one drawing is enough and no clock starts.
 */
import { useEffect, useRef } from "react";
import type { AgentActivity } from "../../shared/agents";
import { figureMood, renderFigure } from "../pixel/portrait";
import type { Role } from "../pixel/sprites";
import { startClock, whileShown } from "../ui/clock";
import { whole } from "../ui/device";

const FRAME_MS = 100;
const WIDTH = 16;
const HEIGHT = 24;

interface PortraitProps {
  id: string;
  figure: Role;
  activity: AgentActivity;
  scale: number;
  still?: boolean;
}

/** The agent's character at what it does, or still for people who want it so. */
export function Portrait({ id, figure, activity, scale, still = false }: PortraitProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const mood = figureMood(activity);
  // A change of scale needs no new drawing, as it touches only the CSS size.
  useEffect(() => {
    const context = canvas.current!.getContext("2d")!;
    const began = performance.now();
    const reduced = still || matchMedia("(prefers-reduced-motion: reduce)").matches;
    const draw = () => {
      const t = performance.now() - began;
      const { width, height, data } = renderFigure({ key: id, role: figure, mood, t, reduced });
      context.putImageData(new ImageData(data, width, height), 0, 0);
    };
    // Drawn before the clock is considered, or a still figure would stay blank.
    draw();
    if (reduced) return;
    return startClock(draw, whileShown, FRAME_MS);
  }, [id, figure, mood, still]);
  // The canvas keeps its 16 by 24 pixels and CSS enlarges them: a size of 6 gives 96 by 144.
  const size = whole(scale);
  return (
    // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a picture takes no focus
    <canvas
      ref={canvas}
      className="portrait"
      width={WIDTH}
      height={HEIGHT}
      style={{ width: WIDTH * size, height: HEIGHT * size }}
      aria-hidden="true"
    />
  );
}
