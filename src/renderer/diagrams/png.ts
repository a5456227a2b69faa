// A diagram as a picture, to draw on.
import { withoutMarks } from "./units";

const PAPER = "#0c0b12";
const SHARP = 2;
/** No canvas is larger than this. */
const LONGEST = 12_000;

/** The drawing in the view, twice as large as it is. */
export async function pngOf(host: ParentNode): Promise<Blob> {
  const drawing = host.querySelector("svg");
  if (!drawing) throw new Error("No diagram to draw");
  const box = drawing.viewBox.baseVal;
  const shown = drawing.getBoundingClientRect();
  // The view box gives the drawing's own size, whatever the zoom on screen; the measured size,
  // which does follow the zoom, only stands in for a missing one.
  const width = box?.width || shown.width;
  const height = box?.height || shown.height;
  const copy = withoutMarks(drawing);
  copy.setAttribute("width", String(width));
  copy.setAttribute("height", String(height));
  copy.removeAttribute("style");
  const markup = new XMLSerializer().serializeToString(copy);
  const address = URL.createObjectURL(new Blob([markup], { type: "image/svg+xml" }));
  try {
    const picture = new Image();
    picture.src = address;
    await picture.decode().catch(() => {
      throw new Error("The diagram could not be drawn as a picture");
    });
    // A drawing 8,000 wide and 3,000 high gets min(2, 1.5, 4), so 1.5, and a canvas of 12,000 by
    // 4,500.
    const scale = Math.min(SHARP, LONGEST / width, LONGEST / height);
    const canvas = document.createElement("canvas");
    canvas.width = Math.round(width * scale);
    canvas.height = Math.round(height * scale);
    const pen = canvas.getContext("2d")!;
    pen.fillStyle = PAPER;
    // A new canvas is transparent, so the ground is painted before the drawing goes on top.
    pen.fillRect(0, 0, canvas.width, canvas.height);
    pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
    const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
    if (!png) throw new Error("The diagram could not be saved as a picture");
    return png;
  } finally {
    // Runs after a failure too, and only once the picture has been decoded and drawn.
    URL.revokeObjectURL(address);
  }
}
