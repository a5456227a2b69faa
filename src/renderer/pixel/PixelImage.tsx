/*
 * Turns rows of pixels into PNG data URLs and shows them as images. Words and figures take the
 * same path: `pixelsIn` colours the rows, `pictureOf` encodes them and `PixelImage` enlarges the
 * result through width and height. The encoding is memoized, so a render that changes only the
 * scale doesn't repeat it.
 */
import { useMemo } from "react";
import { canvasOf, pixelsIn } from "./canvas";
import { textPixels } from "./font";
import { paletteFor } from "./palette";
import "./pixel.css";
import { characterPixels, type Role } from "./sprites";

interface Picture {
  src: string;
  width: number;
  height: number;
}

function pictureOf(pixels: ImageData): Picture {
  const { width, height } = pixels;
  return { src: canvasOf(pixels).toDataURL("image/png"), width, height };
}

/**
 * Without `alt` the picture counts as decoration: its alt text is empty, which screen readers pass
 * over, and the `word` class is left off.
 */
function PixelImage({ picture, scale, alt }: { picture: Picture; scale: number; alt?: string }) {
  return (
    <img
      className={alt ? "pixel-picture word" : "pixel-picture"}
      src={picture.src}
      alt={alt ?? ""}
      width={picture.width * scale}
      height={picture.height * scale}
      draggable={false}
    />
  );
}

const GOLD = { "#": 0xf2c230 };

/** A word in the office's pixel font. */
export function PixelWord({ text, scale = 3 }: { text: string; scale?: number }) {
  const picture = useMemo(() => pictureOf(pixelsIn(textPixels(text), GOLD)), [text]);
  return <PixelImage picture={picture} scale={scale} alt={text} />;
}

/** An agent's office figure, standing and facing the reader; the name picks its look. */
export function PixelSprite({ name, role, scale = 4 }: { name: string; role: Role; scale?: number }) {
  // Rows and palette both come from `name` and `role`, so both have to be in the list below;
  // otherwise an old figure would stay.
  const picture = useMemo(
    () => pictureOf(pixelsIn(characterPixels(name, role, "front", "stand"), paletteFor(name, role))),
    [name, role],
  );
  return <PixelImage picture={picture} scale={scale} />;
}
