import { useEffect, useRef, useState } from "react";
import type { PreviewElement, PreviewPoint, PreviewSize } from "../../shared/preview";
import { useEsc } from "../ui/popups";
import { qm } from "../ui/qm";

interface BoxProps {
  agentId: string;
  at: PreviewPoint;
  fit: number;
  /** Of the page. */
  size: PreviewSize;
}

const LABEL_PX = 24;

/** While an element is picked. Esc ends that also from the button that began it. */
export function Picking({ at, onOver, ...props }: Omit<BoxProps, "at"> & { at?: PreviewPoint; onOver(): void }) {
  const place = useRef<HTMLDivElement>(null);
  useEsc(place, onOver);
  return <div ref={place}>{at && <PickedBox at={at} {...props} />}</div>;
}

/** The element under the pointer. One question at a time, the last place counts. */
function PickedBox({ agentId, at, fit, size }: BoxProps) {
  const [element, setElement] = useState<PreviewElement | null>(null);
  const asking = useRef({ busy: false, next: at });
  asking.current.next = at;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another place is another question
  useEffect(() => {
    const now = asking.current;
    if (now.busy) return;
    now.busy = true;
    void (async () => {
      for (let asked: PreviewPoint | undefined; asked !== now.next; ) {
        asked = now.next;
        setElement(await qm.previewElement(agentId, asked, false).catch(() => null));
      }
      now.busy = false;
    })();
  }, [agentId, at]);

  if (!element) return null;
  const { x, y, width, height } = element.box;
  // Of a large element the part that is seen.
  const left = Math.max(0, x) * fit;
  const top = Math.max(0, y) * fit;
  const right = Math.min(size.width, x + width) * fit;
  const bottom = Math.min(size.height, y + height) * fit;
  const label = top >= LABEL_PX ? "" : bottom + LABEL_PX < size.height * fit ? "below" : "inside";
  return (
    <div className={`picked-box ${label}`} style={{ left, top, width: right - left, height: bottom - top }}>
      <span>
        {element.tag} · {Math.round(width)} × {Math.round(height)}
      </span>
    </div>
  );
}
