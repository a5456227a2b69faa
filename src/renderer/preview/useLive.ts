// The live picture of an agent's page, while somebody can see it.

import { type RefObject, useEffect, useRef, useState } from "react";
import type { PreviewSight, PreviewSize } from "../../shared/preview";
import { qm } from "../ui/qm";
import { listen, onResize, together } from "../ui/together";
import { sameSize } from "./sight";

/** A dragged edge asks for one size, not for a hundred. */
const SETTLED_MS = 120;

export function useRoom(place: RefObject<HTMLElement | null>): PreviewSize | undefined {
  const [room, setRoom] = useState<PreviewSize>();
  useEffect(() => {
    const element = place.current!;
    const measure = () => {
      const size = { width: element.clientWidth, height: element.clientHeight };
      if (size.width && size.height) setRoom((before) => (before && sameSize(before, size) ? before : size));
    };
    measure();
    return onResize(measure, element);
  }, [place]);
  return room;
}

/** Asks for the page's pictures in that size, until the view goes or the window is hidden. */
export function useWatch(agentId: string, sight: PreviewSight | undefined): void {
  const { width, height, scale, touch } = sight ?? {};
  const watches = useRef(false);
  useEffect(() => {
    if (!width || !height || !scale || touch === undefined) return;
    const tell = () => {
      watches.current = !document.hidden;
      qm.watchPreview(agentId, document.hidden ? null : { width, height, scale, touch });
    };
    const timer = setTimeout(tell, watches.current ? SETTLED_MS : 0);
    return together(listen(document, "visibilitychange", tell), () => clearTimeout(timer));
  }, [agentId, width, height, scale, touch]);
  useEffect(
    () => () => {
      watches.current = false;
      qm.watchPreview(agentId, null);
    },
    [agentId],
  );
}

/** Draws the pictures as they come; gives the page's size in the last one. */
export function usePicture(agentId: string, canvas: RefObject<HTMLCanvasElement | null>): PreviewSize | undefined {
  const [size, setSize] = useState<PreviewSize>();
  useEffect(() => {
    let came = 0;
    let drawn = 0;
    const stop = qm.onPreviewPicture(async (picture) => {
      if (picture.agentId !== agentId) return;
      const n = ++came;
      const bitmap = await createImageBitmap(new Blob([new Uint8Array(picture.bytes)])).catch(() => undefined);
      // A small one may be ready before a large one that came first.
      if (bitmap && n > drawn && canvas.current) {
        drawn = n;
        canvas.current.width = bitmap.width;
        // A sharp one may end with a part of a row, into which the browser draws anything.
        const { width, height } = picture.size;
        canvas.current.height = Math.min(bitmap.height, Math.floor((height * bitmap.width) / width));
        canvas.current.getContext("2d")!.drawImage(bitmap, 0, 0);
        setSize((before) => (before && sameSize(before, picture.size) ? before : picture.size));
      }
      bitmap?.close();
    });
    return () => {
      drawn = Number.POSITIVE_INFINITY;
      stop();
    };
  }, [agentId, canvas]);
  return size;
}
