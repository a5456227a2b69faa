import { useEffect, useLayoutEffect, useRef } from "react";
import { whenNear } from "../near";
import { decorateCode } from "./decorate";

/** A code block of a text, shown by the component that could have drawn something better. */
export function CodeBlock({ pre }: { pre: HTMLElement }) {
  const holder = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => holder.current!.replaceChildren(pre), [pre]);
  useEffect(() => whenNear(holder.current!, () => decorateCode(pre)), [pre]);
  return <div ref={holder} />;
}
