import type { Page } from "playwright-core";

/** How many pixels of each colour a picture in Base64 has, and its size; read by any page of the app. */
export const coloursIn = (page: Page, picture: string) =>
  page.evaluate(async (base64) => {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
    const picture = await createImageBitmap(new Blob([bytes]));
    const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
    context.drawImage(picture, 0, 0);
    const { data } = context.getImageData(0, 0, picture.width, picture.height);
    const counts = new Map<number, number>();
    for (const dot of new Uint32Array(data.buffer)) counts.set(dot, (counts.get(dot) ?? 0) + 1);
    const colors: Record<string, number> = {};
    for (const [dot, count] of counts) {
      const color = [...new Uint8Array(Uint32Array.of(dot).buffer, 0, 3)].join();
      colors[color] = (colors[color] ?? 0) + count;
    }
    return { size: [picture.width, picture.height], colors };
  }, picture);
