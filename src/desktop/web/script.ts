import type { PreviewBox, PreviewFile, PreviewQuestion } from "../../shared/preview";

type Asked<Kind> = Omit<Extract<PreviewQuestion, { kind: Kind }>, "id"> & { key: number };

/** What the script beside a page tells: the things that a browser draws over a page, which no picture shows. */
export type PageTold =
  | { kind: "pointer"; cursor: string; tooltip: string }
  | { kind: "title"; title: string }
  | { kind: "fullScreen"; on: boolean }
  | Asked<"list">
  | Asked<"field">
  | Asked<"files">
  | { kind: "over" };

export const WORLD = "desktop";
export const BINDING = "__desktopPage";
export const ANSWER = "__desktopAnswer";

export const pageScript = () => `(${script.toString()})(${JSON.stringify(BINDING)}, ${JSON.stringify(ANSWER)})`;

/** Runs beside every document, out of reach of its scripts; uses nothing from outside itself. */
function script(binding: string, answerName: string): void {
  const scope = globalThis as unknown as Record<string, unknown>;
  const tell = (told: PageTold) => (scope[binding] as ((text: string) => void) | undefined)?.(JSON.stringify(told));
  const boxOf = (element: Element): PreviewBox => {
    let { x, y, width, height } = element.getBoundingClientRect();
    // Up to the outermost page, as far as the frames around are of this site.
    for (let frame = window.frameElement; frame; frame = frame.ownerDocument.defaultView?.frameElement ?? null) {
      const around = frame.getBoundingClientRect();
      x += around.x + frame.clientLeft;
      y += around.y + frame.clientTop;
    }
    return { x, y, width, height };
  };

  const isOnText = (x: number, y: number) => {
    const range = document.caretRangeFromPoint?.(x, y);
    if (range?.startContainer.nodeType !== Node.TEXT_NODE) return false;
    range.selectNodeContents(range.startContainer);
    return [...range.getClientRects()].some((r) => x >= r.left && x <= r.right && y >= r.top && y <= r.bottom);
  };
  let last = "";
  addEventListener(
    "mousemove",
    ({ target, clientX, clientY }) => {
      if (!(target instanceof Element)) return;
      // Of a picture of the page's own only the shape that stands in for it.
      let cursor = getComputedStyle(target).cursor.split(",").at(-1)?.trim() ?? "";
      if (cursor === "auto") cursor = isOnText(clientX, clientY) ? "text" : "default";
      const tooltip = target.closest<HTMLElement>("[title]")?.title.slice(0, 500) ?? "";
      if (last === cursor + tooltip) return;
      last = cursor + tooltip;
      tell({ kind: "pointer", cursor, tooltip });
    },
    { capture: true, passive: true },
  );
  addEventListener("fullscreenchange", () => tell({ kind: "fullScreen", on: document.fullscreenElement !== null }));

  let title: string | undefined;
  const look = () => {
    if (document.title === title) return;
    title = document.title;
    tell({ kind: "title", title: title.slice(0, 500) });
  };
  const watchTitle = () => {
    look();
    const changes = { childList: true, subtree: true, characterData: true };
    new MutationObserver(look).observe(document.head ?? document, changes);
  };
  if (self === top) {
    if (document.readyState === "loading") addEventListener("DOMContentLoaded", watchTitle);
    else watchTitle();
  }

  let key = 0;
  let asking: HTMLSelectElement | HTMLInputElement | undefined;
  const listOf = (target: EventTarget | null) => {
    const list = target instanceof Element ? target.closest("select") : null;
    return list && !list.multiple && list.size <= 1 && !list.disabled ? list : undefined;
  };
  const openList = (list: HTMLSelectElement) => {
    asking = list;
    const entries = [...list.options].slice(0, 2_000).map((option) => ({
      label: option.label.slice(0, 300),
      group: option.parentElement instanceof HTMLOptGroupElement ? option.parentElement.label.slice(0, 300) : "",
      disabled: option.disabled || !!option.closest("optgroup")?.disabled,
      selected: option.selected,
    }));
    tell({ kind: "list", key: ++key, box: boxOf(list), entries });
  };
  addEventListener(
    "mousedown",
    (event) => {
      if (asking) {
        asking = undefined;
        tell({ kind: "over" });
      }
      const list = event.button === 0 && event.isTrusted ? listOf(event.target) : undefined;
      if (!list) return;
      event.preventDefault();
      list.focus();
      openList(list);
    },
    { capture: true },
  );
  addEventListener(
    "keydown",
    (press) => {
      const list = listOf(press.target);
      const opens = press.key === " " || press.key === "F4" || (press.altKey && /^Arrow(Up|Down)$/.test(press.key));
      if (!list || !opens || !press.isTrusted) return;
      press.preventDefault();
      openList(list);
    },
    { capture: true },
  );
  addEventListener(
    "click",
    (event) => {
      // A page's own button may pass the person's click on to a field that nobody sees.
      const field = event.target;
      if (!(field instanceof HTMLInputElement) || field.type !== "file" || field.webkitdirectory) return;
      if (!navigator.userActivation.isActive) return;
      event.preventDefault();
      asking = field;
      const button = document.activeElement;
      const seen = button && button !== document.body && !field.checkVisibility() ? button : field;
      tell({ kind: "files", key: ++key, box: boxOf(seen), accept: field.accept, multiple: field.multiple });
    },
    { capture: true },
  );
  const TYPES = ["date", "datetime-local", "month", "week", "time", "color"];
  addEventListener(
    "click",
    (event) => {
      const field = event.target;
      if (!(field instanceof HTMLInputElement) || !event.isTrusted) return;
      if (!TYPES.includes(field.type) || field.disabled || field.readOnly) return;
      const { type, value, min, max, step } = field;
      // The rest of the field is for typing.
      if (type !== "color" && event.clientX < field.getBoundingClientRect().right - 30) return;
      event.preventDefault();
      asking = field;
      tell({ kind: "field", key: ++key, box: boxOf(field), type: type as "date", value, min, max, step });
    },
    { capture: true },
  );

  scope[answerName] = (asked: number, answer: string | number | false) => {
    const element = asking;
    asking = undefined;
    if (!element || asked !== key || answer === false) return;
    if (element instanceof HTMLSelectElement) {
      const option = element.options[Number(answer)];
      if (!option || option.disabled || option.selected) return;
      element.selectedIndex = Number(answer);
    } else if (element.type === "file") {
      const given = new DataTransfer();
      for (const { name, type, data } of JSON.parse(String(answer)) as PreviewFile[]) {
        const text = atob(data);
        const bytes = new Uint8Array(text.length);
        for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
        given.items.add(new File([bytes], name, { type }));
      }
      element.files = given.files;
    } else element.value = String(answer);
    element.dispatchEvent(new Event("input", { bubbles: true, composed: true }));
    element.dispatchEvent(new Event("change", { bubbles: true }));
  };
}
