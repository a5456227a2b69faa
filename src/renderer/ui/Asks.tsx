/*
 * Registers a handler for each of four requests that come over the line, and takes them all back
 * when the line changes or the view goes. Menus and the folder chooser are put into state as
 * nodes, and the promise given to the asker stays open until their callback resolves it. The other
 * two requests read the document's outline and wait for a redraw.
 */
import { type ReactNode, useEffect, useLayoutEffect, useReducer, useRef, useState } from "react";
import type { PageAsks, Point } from "../../shared/asks";
import type { PageLine } from "../../shared/line";
import { FolderChooser } from "./FolderChooser";
import { outlineOf } from "./outline";
import { PointerMenu } from "./PointerMenu";
import { together } from "./together";

/** Answers what the main process asks of this page; menus at the pointer and the folder chooser are shown for it. */
export function Asks({ line }: { line: Pick<PageLine, "answer"> }) {
  const [menu, setMenu] = useState<ReactNode>();
  const [chooser, setChooser] = useState<ReactNode>();
  // Resolvers of those who wait for the next drawing.
  const undrawn = useRef<(() => void)[]>([]);
  const [, draw] = useReducer((times: number) => times + 1, 0);
  // What the page was told before is drawn together with this.
  useLayoutEffect(() => {
    // Runs after each render. `splice(0)` empties the list as it reads it, so each waiter is told
    // once.
    for (const done of undrawn.current.splice(0)) done();
  });

  useEffect(() => {
    let pointer: Point = { x: 0, y: 0 };
    const follow = ({ clientX: x, clientY: y }: MouseEvent) => {
      pointer = { x, y };
    };
    // Capturing, so that the position is noted even if a handler further in stops the event.
    addEventListener("pointerdown", follow, true);
    addEventListener("contextmenu", follow, true);

    /** Shows a view until it answers; one that another takes the place of counts as left. */
    function answers<C extends keyof PageAsks>(
      channel: C,
      show: (node: ReactNode) => void,
      draw: (answer: (value: ReturnType<PageAsks[C]>) => void, ...args: Parameters<PageAsks[C]>) => ReactNode,
    ) {
      let leave = (_value: null) => {};
      return line.answer(channel, (...args: never[]) => {
        // Settles the request before with null. If that one was answered already, this does
        // nothing, as a promise settles only once.
        leave(null);
        return new Promise((resolve) => {
          leave = resolve;
          show(draw(resolve, ...(args as unknown as Parameters<PageAsks[C]>)));
        });
      });
    }

    let menus = 0;
    return together(
      answers("pop-up-menu", setMenu, (answer, entries, at = pointer) => {
        const close = (index: number | null) => {
          setMenu(undefined);
          answer(index);
        };
        // A new key for each menu mounts it afresh, so nothing of a replaced menu's state carries
        // over.
        return <PointerMenu key={menus++} entries={entries} at={at} onAnswer={close} />;
      }),
      answers("choose-folder", setChooser, (answer, view) => (
        <FolderChooser
          view={view}
          onAnswer={(value) => {
            // Null or a choice takes the chooser away; another answer leaves it drawn.
            if (!value || "choose" in value) setChooser(undefined);
            answer(value);
          }}
        />
      )),
      line.answer("outline", (selector: string, depth: number) => outlineOf(document, selector, depth)),
      line.answer("drawn", () => {
        // Forces a render even if nothing changed. Without one the layout effect wouldn't run and
        // the promise would stay open.
        draw();
        return new Promise<void>((done) => undrawn.current.push(done));
      }),
      () => removeEventListener("pointerdown", follow, true),
      () => removeEventListener("contextmenu", follow, true),
    );
  }, [line]);

  return (
    <>
      {chooser}
      {menu}
    </>
  );
}
