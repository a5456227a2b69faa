import type { Page } from "playwright-core";

/** How many pixels of each colour a picture in Base64 has, and its size; read by any page of the app. */
export const coloursIn = (page: Page, picture: string) =>
  page.evaluate(async (base64) => {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
    const picture = await createImageBitmap(new Blob([bytes]));
    const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
    context.drawImage(picture, 0, 0);
    const { data } = context.getImageData(0, 0, picture.width, picture.height);
    const colors: Record<string, number> = {};
    for (let i = 0; i < data.length; i += 4) {
      const color = [...data.slice(i, i + 3)].join();
      colors[color] = (colors[color] ?? 0) + 1;
    }
    return { size: [picture.width, picture.height], colors };
  }, picture);
