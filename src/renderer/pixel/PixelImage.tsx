import { useMemo } from "react";
import { paintColors } from "./canvas";
import { textPixels } from "./font";
import { paletteFor } from "./palette";
import "./pixel.css";
import { characterPixels, type Role } from "./sprites";

interface Picture {
  src: string | undefined;
  width: number;
  height: number;
}

function pictureOf(canvas: HTMLCanvasElement): Picture {
  // A canvas without a width has no picture data.
  const src = canvas.width ? canvas.toDataURL("image/png") : undefined;
  return { src, width: canvas.width, height: canvas.height };
}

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
  const picture = useMemo(() => pictureOf(paintColors(textPixels(text), GOLD)), [text]);
  return <PixelImage picture={picture} scale={scale} alt={text} />;
}

/** An agent's office figure, standing and facing the reader; the name picks its look. */
export function PixelSprite({ name, role, scale = 4 }: { name: string; role: Role; scale?: number }) {
  const picture = useMemo(
    () => pictureOf(paintColors(characterPixels(name, role, "front", "stand"), paletteFor(name, role))),
    [name, role],
  );
  return <PixelImage picture={picture} scale={scale} />;
}
