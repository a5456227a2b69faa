import { useEffect, useRef, useState } from "react";
import type { BlockProps } from "../text/markdown/blocks";
import { whenNear } from "../text/near";
import { late } from "../ui/late";
import { drawingOf, knownDrawing } from "./drawings";

const Diagram = late(async () => (await import("./Diagram")).Diagram);

interface Drawn {
  source: string;
  drawing: SVGSVGElement;
}

const known = (source: string): Drawn | undefined => {
  const drawing = knownDrawing(source);
  return drawing && { source, drawing };
};

/** A block in Mermaid's language as its drawing; as code until there is one. */
export function DiagramBlock({ text, agentId, closed, code }: BlockProps) {
  const place = useRef<HTMLDivElement>(null);
  const [drawn, setDrawn] = useState(() => known(text));

  useEffect(() => {
    // What is still being written would be drawn with each word.
    if (!closed) return setDrawn(undefined);
    let wanted = true;
    const show = (next?: Drawn) => wanted && setDrawn(next);
    const forget = whenNear(place.current!, () => {
      drawingOf(text).then(
        (drawing) => show({ source: text, drawing }),
        () => show(),
      );
    });
    return () => {
      wanted = false;
      forget();
    };
  }, [text, closed]);

  return <div ref={place}>{drawn ? <Diagram {...drawn} agentId={agentId} /> : code}</div>;
}
