// What a drawn reply gets once it is close to being seen. Each step passes over what it has done before.
import { showUnseen } from "../../../shared/unseen";
import { linkHint, linkifyFiles } from "../../ui/links";
import { qm } from "../../ui/qm";
import { codeButtons, fenceOf, quoteButton } from "../code/buttons";
import { colourCode } from "../code/colour";
import { linkifyTodos } from "../todos/taskLinks";
import { isDrawn } from "./blocks";

const decoded = (path: string) => {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
};

/** A local address as the path an agent means. In a file it is seen from that file's folder. */
export function pathOf(address: string, folder = ""): string {
  const path = decoded(address.replace(/^file:\/\//i, ""));
  return folder && !/^(?:[~/\\]|[a-z]:)/i.test(path) ? `${folder}/${path}` : path;
}

/** Drawn shapes are none of the kinds that a model sees, but documents are full of them. */
const readPicture = async (agentId: string, path: string): Promise<string> =>
  /\.svg$/i.test(path) ? (await qm.fileImage(agentId, path)).src : qm.readImage(agentId, path);

async function loadPicture(picture: HTMLImageElement, agentId: string, folder?: string): Promise<void> {
  const path = pathOf(picture.dataset.file!, folder);
  delete picture.dataset.file;
  // In a project's documents a slash in front mostly stands for the project's folder.
  const places = folder !== undefined && path.startsWith("/") ? [path, `.${path}`] : [path];
  for (const place of places) {
    const address = await readPicture(agentId, place).catch(() => "");
    if (!address) continue;
    picture.src = address;
    return;
  }
  picture.classList.add("missing");
}

/** Gives a code block its buttons and colours. */
export function decorateCode(block: HTMLElement): void {
  if (block.querySelector(":scope > .code-actions")) return;
  codeButtons(block);
  const code = block.querySelector("code");
  if (code) colourCode(code, code.dataset.raw!, fenceOf(code)).catch(() => {});
}

export function decorate(box: HTMLElement, agentId: string, folder?: string): void {
  for (const link of box.querySelectorAll<HTMLAnchorElement>('a[href^="http"]:not([title])')) {
    // Its words may say anything.
    const address = link.textContent === link.href ? "" : `${link.href}\n`;
    link.title = address + linkHint(link.href, agentId);
  }
  if (agentId) {
    for (const picture of box.querySelectorAll<HTMLImageElement>("img[data-file]"))
      void loadPicture(picture, agentId, folder);
  }
  // What a click opens reads as what it is.
  for (const name of box.querySelectorAll<HTMLElement>("a, :not(pre) > code")) {
    const shown = showUnseen(name.textContent);
    if (!isDrawn(name) && shown !== name.textContent) name.textContent = shown;
  }
  for (const quote of box.querySelectorAll<HTMLElement>("blockquote:not(:has(> .quote-copy), blockquote blockquote)")) {
    if (!isDrawn(quote)) quoteButton(quote);
  }
  for (const block of box.querySelectorAll<HTMLElement>("pre:not(:has(> .code-actions))")) {
    if (!isDrawn(block)) decorateCode(block);
  }
  linkifyTodos(box);
  void linkifyFiles(box, agentId).catch(() => {});
}
