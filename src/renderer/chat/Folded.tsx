import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { onResize } from "../ui/together";

/** Whether more than a pixel of the element is cut off, measured whenever its size changes. */
function useCut(open: boolean) {
  const body = useRef<HTMLDivElement>(null);
  const [long, setLong] = useState(false);
  useLayoutEffect(() => {
    const element = body.current!;
    if (open) return;
    const look = () => {
      if (element.clientHeight) setLong(element.scrollHeight > element.clientHeight + 1);
    };
    look();
    return onResize(look, element);
  }, [open]);
  return { body, long };
}

interface FoldedProps {
  className: string;
  more: string;
  children: ReactNode;
  /** Draws what stands under the text, given the button that unfolds it, when there is one. */
  foot?(toggle: ReactNode, open: boolean): ReactNode;
}

/** Text that is cut after a few lines until the person unfolds it. All of it stays in the page, to be selected and found. */
export function Folded({ className, more, children, foot = (toggle) => toggle }: FoldedProps) {
  const [open, setOpen] = useState(false);
  const { body, long } = useCut(open);
  const toggle = (long || open) && (
    <button type="button" className="btn link fold" aria-expanded={open} onClick={() => setOpen(!open)}>
      {open ? "Show less" : more}
    </button>
  );
  return (
    <>
      <div ref={body} className={`${className} ${open ? "open" : "cut-short"} ${long && !open ? "long" : ""}`}>
        {children}
      </div>
      {foot(toggle, open)}
    </>
  );
}
