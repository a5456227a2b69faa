/*
 * Paints a single still frame of an agent's figure onto a small canvas, again whenever the agent,
 * its role or its state changes.
 */
import { useEffect, useRef } from "react";
import { renderFigure } from "../pixel/portrait";
import type { Role } from "../pixel/sprites";

export type FaceState = "waiting" | "working" | "asleep" | "idle" | "blocked";

/** An agent's character, still. */
export function Face({ id, role, state }: { id: string; role: Role; state: FaceState }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    // Waiting and blocked have no pose of their own here and are drawn as idle.
    const mood = state === "waiting" || state === "blocked" ? "idle" : state;
    const { width, height, data } = renderFigure({ key: id, role, mood, t: 0, reduced: true });
    // Overwrites the pixels, clear ones included, so the previous picture needn't be wiped first.
    canvas.current?.getContext("2d")?.putImageData(new ImageData(data, width, height), 0, 0);
  }, [id, role, state]);
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a picture takes no focus
  return <canvas ref={canvas} className="face" width={16} height={24} aria-hidden="true" />;
}
