import { useEffect, useRef, useState } from "react";
import type { PreviewElement, PreviewPoint } from "../../shared/preview";
import { qm } from "../ui/qm";

/** The element under the pointer. One question at a time, the last place counts. */
export function PickedBox({ agentId, at, fit }: { agentId: string; at: PreviewPoint; fit: number }) {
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
  return (
    <div
      className={`picked-box ${y * fit < 24 ? "below" : ""}`}
      style={{ left: x * fit, top: y * fit, width: width * fit, height: height * fit }}
    >
      <span>
        {element.tag} · {Math.round(width)} × {Math.round(height)}
      </span>
    </div>
  );
}
