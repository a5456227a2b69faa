/*
 * Shows the app's preview panel in its various states, with no second browser behind it. One
 * builder makes the scenes from a preview state, extra answers, remembered settings and a further
 * play. When the panel asks to watch the page, a picture of a small shop is drawn at the requested
 * size and pushed back through the stage. The builder's play therefore has to receive the stage
 * before it opens the panel.
 */
import { App } from "../../../src/renderer/shell/App";
import { showPanel, showView } from "../../../src/renderer/state/layout";
import { open } from "../../../src/renderer/state/open";
import type { PreviewElement, PreviewQuestion, PreviewSight, PreviewState } from "../../../src/shared/preview";
import { crew, stir } from "../crew";
import type { Answers, Scene, Stage } from "../stage";
import { shells } from "./terminal";

const AGENT = "agent-0";
/**
 * Hides the browser's own `URL` class within this module.
 */
const URL = "http://localhost:5173/cart";

/**
 * A loaded page without failure or question; a scene names only what differs from that.
 */
const state = (more: Partial<PreviewState> = {}): PreviewState => ({
  agentId: AGENT,
  url: URL,
  title: "Cart",
  loading: false,
  canGoBack: true,
  canGoForward: false,
  failure: null,
  size: { width: 1024, height: 800 },
  cursor: "default",
  tooltip: "",
  fullScreen: false,
  questions: [],
  ...more,
});

/** The page that the agent builds, drawn as the second browser would send it. */
async function picture({ width, height, scale }: PreviewSight): Promise<Uint8Array> {
  const row = (name: string, price: string) =>
    `<div style="display:flex;justify-content:space-between;padding:14px 0;border-bottom:1px solid #ddd"><span>${name}</span><b>${price}</b></div>`;
  // An SVG picture is parsed as XML, so the markup needs its namespace and has to close all its
  // tags. The amounts add up: 7.90 + 34.00 − 4.19 = 37.71.
  const page = `<div xmlns="http://www.w3.org/1999/xhtml" style="font:16px sans-serif;color:#222;background:#fff;height:${height}px">
    <div style="background:#234;color:#fff;padding:18px 24px;font-size:20px">Kim’s shop</div>
    <div style="padding:24px;max-width:640px;margin:auto"><h1 style="font-size:28px">Your cart</h1>
    ${row("Tea, 100 g", "7.90")}${row("Teapot", "34.00")}${row("Discount", "−4.19")}
    <div style="display:flex;justify-content:space-between;padding:18px 0;font-size:20px"><span>Total</span><b>37.71</b></div>
    <span style="display:inline-block;background:#2a7;color:#fff;padding:12px 28px;border-radius:6px">Pay</span></div></div>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><foreignObject width="100%" height="100%">${page}</foreignObject></svg>`;
  const image = new Image();
  // Encoding is necessary because the colours contain `#`, which would otherwise end the data and
  // begin a fragment.
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
  // Drawing before the picture is decoded could leave the canvas empty.
  await image.decode();
  const canvas = document.createElement("canvas");
  // The canvas has real pixels, the sight has those of the page: a width of 1024 at scale 2 gives
  // 2048. Setting the size also clears the canvas, so it comes before the drawing.
  canvas.width = width * scale;
  canvas.height = height * scale;
  canvas.getContext("2d")!.drawImage(image, 0, 0, canvas.width, canvas.height);
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, "image/jpeg", 0.95));
  return new Uint8Array(await blob!.arrayBuffer());
}

/**
 * The answer to any pick, wherever the pointer is.
 */
const element: PreviewElement = {
  tag: "button",
  selector: "main > button.pay",
  text: "Pay",
  html: '<button class="pay">Pay</button>',
  styles: [["background-color", "rgb(34, 170, 119)"]],
  box: { x: 192, y: 360, width: 84, height: 44 },
  url: URL,
  view: { width: 1024, height: 800 },
};

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

interface Told {
  /**
   * Null stands for no preview at all and is passed on as it is. Only when it is left out does the
   * default state apply.
   */
  state?: PreviewState | null;
  answers?: Answers;
  memory?: Record<string, string>;
  play?(stage: Stage): void | Promise<void>;
}

function tab({ state: now = state(), answers, memory, play }: Told = {}): Scene {
  // Filled by the play and read by the answer to `preview:watch`. A picture that is ready before
  // then is dropped without an error.
  let stage: Stage | undefined;
  return {
    answers: {
      ...crew(),
      ...shells(),
      "preview:state": () => now,
      "preview:element": () => element,
      "preview:watch": async (_, sight) => {
        // Nothing is drawn when the panel stops watching or when there is no page to show.
        if (!sight || !now?.url) return;
        const bytes = await picture(sight);
        stage?.push("preview-picture", { agentId: AGENT, bytes, size: sight, sharp: true });
      },
      ...answers,
    },
    memory: { "qm.selected": AGENT, ...memory },
    view: () => <App />,
    async play(given) {
      // Comes first, since showing the panel may lead to the request for a picture, which needs
      // the stage.
      stage = given;
      stir(stage, 3);
      showView("preview");
      showPanel();
      // The scene's own play starts only after this wait, so it finds the panel drawn.
      await pause(700);
      await play?.(stage);
    },
  };
}

/**
 * Puts one question into an otherwise usual state. A state given in `more` would replace it,
 * question included.
 */
const asks = (question: PreviewQuestion, more?: Told) => tab({ state: state({ questions: [question] }), ...more });
const long = "https://payments.example.com/sessions/4f0b2c/start?return=http%3A%2F%2Flocalhost%3A5173%2Fcart&lang=de";
/**
 * Keyed by agent, as several can have servers running. The second address is long enough to test
 * how the panel shortens it.
 */
const servers = () => ({
  [AGENT]: [
    { port: 5173, url: "http://localhost:5173/", alive: true },
    { port: 6006, url: "http://localhost:6006/?path=/story/cart-total--with-a-discount", alive: true },
  ],
});

/**
 * In `list` the index decides: Tea, Coffee and Cocoa (0 to 2) are "Hot" and Water is "Cold",
 * Coffee can't be chosen, and Cocoa is the current choice.
 */
export const scenes: Record<string, Scene> = {
  page: tab({ answers: { "get-servers": servers } }),
  phone: tab({ memory: { "qm.previewDevice": "phone" } }),
  work: tab({
    play: (stage) =>
      stage.push("browser-activity", {
        agentId: AGENT,
        action: "clicks on",
        connections: 1,
        size: null,
        at: Date.now(),
      }),
  }),
  start: tab({ state: null, answers: { "get-servers": servers } }),
  empty: tab({ state: null }),
  site: asks({ id: "1", kind: "site", site: "payments.example.com", url: long }),
  certificate: asks({ id: "1", kind: "certificate", host: "shop.local:8443", reason: "ERR_CERT_AUTHORITY_INVALID" }),
  prompt: asks({ id: "1", kind: "prompt", text: "What shall the list be called?", value: "Teas" }),
  list: asks({
    id: "1",
    kind: "list",
    box: { x: 216, y: 250, width: 300, height: 32 },
    entries: ["Tea", "Coffee", "Cocoa", "Water"].map((label, i) => ({
      label,
      group: i < 3 ? "Hot" : "Cold",
      disabled: i === 1,
      selected: i === 2,
    })),
  }),
  field: asks({
    id: "1",
    kind: "field",
    box: { x: 216, y: 250, width: 300, height: 32 },
    type: "date",
    value: "2026-12-31",
    min: "",
    max: "",
    step: "",
  }),
  files: asks({
    id: "1",
    kind: "files",
    box: { x: 216, y: 250, width: 300, height: 32 },
    accept: "",
    multiple: false,
  }),
  picker: tab({
    // Turns on picking, waits for it to take effect, then moves the mouse to a point 130 across
    // and 210 down from the page's corner. It doesn't click, so the scene stays at the hovering
    // stage.
    async play() {
      press("[aria-label='Pick an element']");
      await pause(100);
      const page = document.querySelector(".web-page")!;
      const { left, top } = page.getBoundingClientRect();
      page.dispatchEvent(new MouseEvent("mousemove", { bubbles: true, clientX: left + 130, clientY: top + 210 }));
    },
  }),
  failure: tab({ state: state({ failure: "Nothing answers at localhost:5173. Is the dev server running?" }) }),
  settings: tab({
    answers: {
      "preview:sites": () => [
        { site: "localhost", allowed: null, cookies: 3 },
        { site: "payments.example.com", allowed: true, cookies: 12 },
        { site: "a-rather-long-name-of-a-site.that-goes-on-and-on.example.org", allowed: false, cookies: 0 },
      ],
    },
    play: () => open("settings", { pane: "preview" }),
  }),
};
