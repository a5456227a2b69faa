// Attached pictures, and what is drawn on them.
import { AttachmentViewer } from "../../../src/renderer/text/pictures/AttachmentViewer";
import { ImageEditor } from "../../../src/renderer/text/pictures/ImageEditor";
import type { Scene } from "../stage";

/** A made-up page of settings, as one would paste a picture of it. */
function shot(width = 1600, height = 1000): string {
  // The canvas never joins the page. It is a scratch surface that ends up as a data URL, so the
  // viewer and the editor load it as they would load an attached picture.
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width, height });
  const context = canvas.getContext("2d")!;
  // Paints in call order, each box covering what lies beneath it. The backgrounds therefore come
  // before the texts that stand on them.
  const box = (color: string, ...place: [number, number, number, number]) => {
    context.fillStyle = color;
    context.fillRect(...place);
  };
  const write = (text: string, x: number, y: number, font = "26px sans-serif", color = "#2b2f3a") => {
    Object.assign(context, { font, fillStyle: color });
    context.fillText(text, x, y);
  };
  box("#f4f5f8", 0, 0, width, height);
  box("#ffffff", 0, 0, width, 88);
  write("Shop · Payments", 48, 56, "bold 32px sans-serif");
  box("#e7e9f0", 0, 88, 280, height);
  for (const [i, name] of ["Orders", "Payments", "Taxes", "Shipping"].entries()) write(name, 48, 160 + i * 64);
  for (const [i, [name, value]] of [
    ["Account", "Moor & Sons"],
    ["Secret key", "key-7f31-c09a-55d2-e81b"],
    ["Currency", "EUR"],
  ].entries()) {
    // Rows lie 150 apart. For the second one (i = 1) the label's baseline is at 350, the white
    // field spans 370 to 434 and the value's baseline is at 412. The fractions in `mark` depend on
    // these places.
    write(name!, 360, 200 + i * 150, "bold 26px sans-serif");
    box("#ffffff", 360, 220 + i * 150, 760, 64);
    write(value!, 384, 262 + i * 150, "26px monospace");
  }
  box("#3b6fd4", 360, 680, 220, 68);
  write("Save", 438, 724, "bold 26px sans-serif", "#ffffff");
  return canvas.toDataURL();
}

const nothing = () => {};
/**
 * Takes a function instead of a finished URL, so the picture is painted when a scene is shown and
 * not when the module loads.
 */
const editor = (src: () => string, onSave = async (_png: Blob) => {}) => (
  <ImageEditor src={src()} name="payments.png" onSave={onSave} onClose={nothing} />
);

/**
 * Throws when no element carries that label, so a renamed button stops the scene at once.
 */
const press = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!.click();
const pause = (ms = 60) => new Promise((resolve) => setTimeout(resolve, ms));

/** Draws through those points of the picture, given in parts of its size. */
async function draw(...points: [number, number][]) {
  const canvas = document.querySelector("canvas")!;
  // Only a real pointer can be captured.
  canvas.setPointerCapture = nothing;
  // Fractions are turned into window coordinates through the canvas's size on the screen, so the
  // same points fit at whatever zoom the editor has chosen.
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const send = (type: string, [x, y]: [number, number]) =>
    canvas.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX: left + x * width, clientY: top + y * height }),
    );
  // The stroke starts at the first point, moves through all of them, the first included, and ends
  // with the loss of capture, not with a pointerup. A single point thus gives a press, one move
  // and an end in the same spot.
  send("pointerdown", points[0]!);
  for (const point of points) send("pointermove", point);
  send("lostpointercapture", points.at(-1)!);
  await pause();
}

async function write(text: string, at: [number, number]) {
  press("Text");
  await pause();
  await draw(at);
  // Types into whatever editable element has the focus, so the preceding press on the canvas has
  // to have opened the text field already.
  document.execCommand("insertText", false, text);
  await pause();
}

async function mark() {
  await pause(300);
  press("Hide (black out an area)");
  await pause();
  // On the picture of 1600 by 1000 this is 368 to 880 across and 375 to 425 down, which covers the
  // value of the second row.
  await draw([0.23, 0.375], [0.55, 0.425]);
  press("Ellipse");
  await pause();
  // From 336, 660 to 608, 770: a frame around the Save button painted at 360 to 580 by 680 to 748.
  await draw([0.21, 0.66], [0.38, 0.77]);
  press("Arrow");
  await pause();
  await draw([0.55, 0.85], [0.4, 0.74]);
  press("Blue");
  press("Pen");
  await pause();
  await draw([0.03, 0.24], [0.06, 0.245], [0.09, 0.235], [0.12, 0.242]);
  press("Red");
  await pause();
  await write("Does nothing when pressed", [0.56, 0.84]);
}

export const scenes: Record<string, Scene> = {
  viewer: {
    view: () => <AttachmentViewer src={shot()} name="payments.png" onSave={async () => {}} onClose={nothing} />,
  },
  editor: { view: () => editor(shot), play: mark },
  close: {
    view: () =>
      editor(shot, async () => {
        throw new Error("That file is too large to attach (25 MB at most).");
      }),
    async play() {
      await mark();
      (document.activeElement as HTMLElement).blur();
      await pause();
      for (let i = 0; i < 4; i++) press("Zoom in");
      await pause();
      // Finds the editor's real button by its text. The "Save" within the picture is only pixels
      // and can't match.
      [...document.querySelectorAll("button")].find((button) => button.textContent === "Save")!.click();
      await pause(500);
    },
  },
  broken: { view: () => editor(() => "data:image/png;base64,AA") },
};
