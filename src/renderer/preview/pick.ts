// An element of the page, as the agent is told of it.
import type { PreviewElement } from "../../shared/preview";
import { clipped } from "../../shared/words";
import { chooseHome } from "../state/layout";
import { offerContext } from "../ui/context";
import { pageName, shortAddress } from "./page";

const MOST_HTML = 240;

export function contextText({ url, selector, text, html, styles }: PreviewElement): string {
  const lines = [`Element picked from ${pageName(url)}`, `Selector: ${selector}`];
  if (text) lines.push(`Text: "${text}"`);
  lines.push(`HTML: ${clipped(html, MOST_HTML + 1)}`);
  if (styles.length) lines.push(`Computed style: ${styles.map(([name, value]) => `${name}: ${value}`).join("; ")}`);
  // Each stands on a line of its own, whatever the page wrote.
  return lines.map((line) => line.replace(/\s*\n\s*/g, " ")).join("\n");
}

/** Puts it into the agent's message, where the person says what is wrong with it. */
export function attachElement(agentId: string, element: PreviewElement, device: string): void {
  const { tag, url, view, picture } = element;
  const taken = offerContext({
    agentId,
    text: contextText(element),
    label: `${tag} on ${shortAddress(url)}`,
    view: { label: device, w: view.width, h: view.height },
    file: picture ? new File([new Uint8Array(picture)], `${tag}-picked.png`, { type: "image/png" }) : null,
  });
  if (!taken) throw new Error("The agent's message box isn't there. Open its chat and pick again.");
  chooseHome("chat");
}
