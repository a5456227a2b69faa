/*
 * Runs the dragover listener on a bare event target put in place of the document, and reads from
 * defaultPrevented whether the drag was refused.
 */
import { afterEach, expect, test, vi } from "vitest";
import { refuseStrayFiles } from "./strayFiles";

afterEach(() => vi.unstubAllGlobals());

test("a dragged file is refused but where a field takes it", () => {
  class Field {
    constructor(readonly type: string) {}
  }
  vi.stubGlobal("document", new EventTarget());
  vi.stubGlobal("HTMLInputElement", Field);
  refuseStrayFiles();
  const isRefused = (target: unknown, type = "Files") => {
    const event = new Event("dragover", { cancelable: true });
    // Own properties hide the event's built-in target, which would otherwise be the document it is
    // dispatched on.
    Object.defineProperties(event, { target: { value: target }, dataTransfer: { value: { types: [type] } } });
    document.dispatchEvent(event);
    return event.defaultPrevented;
  };
  expect([isRefused({}), isRefused(new Field("text")), isRefused(new Field("file"))]).toEqual([true, true, false]);
  expect(isRefused({}, "text/plain")).toBe(false);
});
