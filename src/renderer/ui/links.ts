// Links in what agents write: web pages, and the files and folders that really exist.

import { createContext, type MouseEvent } from "react";
import type { FileInfo } from "../../shared/projects";
import { isWebUrl } from "../../shared/webAddress";
import { findFolderCandidates, findPathCandidates, linkName } from "./paths";
import { qm } from "./qm";
import { showKey } from "./shortcuts";
import { run } from "./toasts";
import { listen } from "./together";

/** The agent in whose conversation a card is drawn; empty where there is none. */
export const AgentIdContext = createContext("");

const PREVIEW_EVENT = "qm-preview";
const OPEN_FILE_EVENT = "qm-open-file";

interface PreviewRequest {
  agentId: string;
  url: string;
}

export interface FileRequest {
  agentId: string;
  /** As the agent wrote it. */
  path: string;
}

/** Shows a page in the agent's Preview; what isn't one goes to the system's browser. */
export function openPage(agentId: string, url: string): void {
  if (isWebUrl(url)) window.dispatchEvent(new CustomEvent<PreviewRequest>(PREVIEW_EVENT, { detail: { agentId, url } }));
  else void run(() => qm.openExternal(url));
}

/** What a click on a web link does: the agent's own view of the page, or with Cmd or Ctrl the system's browser. */
export function followLink(url: string, event: Pick<MouseEvent, "metaKey" | "ctrlKey">, agentId: string): void {
  if (agentId && !event.metaKey && !event.ctrlKey) openPage(agentId, url);
  else void run(() => qm.openExternal(url));
}

/** Hears a click that asks for a view of the window; a refusal shows as a toast. */
function hear<Detail>(name: string, action: (detail: Detail) => unknown): () => void {
  const listener = (event: Event) => void run(() => action((event as CustomEvent<Detail>).detail));
  return listen(window, name, listener);
}

export const onPreview = (show: (request: PreviewRequest) => unknown) => hear(PREVIEW_EVENT, show);
export const onOpenFile = (open: (request: FileRequest) => unknown) => hear(OPEN_FILE_EVENT, open);

export const linkHint = (url: string, agentId: string): string =>
  agentId && isWebUrl(url)
    ? `Click: open in the Preview tab · ${showKey("Mod+click")}: open in the browser`
    : "Opens in your browser";

export function openFileEvent(agentId: string, path: string): void {
  window.dispatchEvent(new CustomEvent<FileRequest>(OPEN_FILE_EVENT, { detail: { agentId, path } }));
}

type Facts = FileInfo | null;
/** Answers by agent and path. A path is asked once: replies are drawn again and again. */
const answers = new Map<string, Promise<Facts>>();
const keyOf = (agentId: string, path: string) => `${agentId}\n${path}`;

/** By agent, the newest replies that name what isn't there, with those paths. */
const early = new Map<string, Map<Element, readonly string[]>>();
const MOST_EARLY = 30;
/** As many paths as one request answers. */
const MOST_ASKED = 60;

function holdEarly(agentId: string, root: Element, missing: readonly string[]): void {
  const held = early.get(agentId) ?? new Map<Element, readonly string[]>();
  early.set(agentId, held);
  held.delete(root);
  if (missing.length) held.set(root, missing);
  for (const one of held.keys()) if (!one.isConnected || held.size > MOST_EARLY) held.delete(one);
}

/** The agent may have written files: what it named before becomes a link. */
export async function lookForNamed(agentId: string): Promise<void> {
  const held = [...(early.get(agentId) ?? [])].filter(([root]) => root.isConnected);
  const missing = [...new Set(held.flatMap(([, paths]) => paths).reverse())].slice(0, MOST_ASKED);
  if (!missing.length) return;
  for (const path of missing) answers.delete(keyOf(agentId, path));
  const facts = await check(agentId, missing);
  for (const [root, paths] of held) if (paths.some((path) => facts.get(path))) await linkifyFiles(root, agentId);
}

/** Which of the written paths exist for the agent. */
async function check(agentId: string, paths: readonly string[]): Promise<Map<string, Facts>> {
  const fresh = paths.filter((path) => !answers.has(keyOf(agentId, path)));
  if (fresh.length) {
    const request = qm.fileInfo(agentId, fresh).catch((): Facts[] => []);
    fresh.forEach((path, i) => {
      answers.set(
        keyOf(agentId, path),
        request.then((facts) => facts[i] ?? null),
      );
    });
  }
  return new Map(
    await Promise.all(paths.map(async (path) => [path, (await answers.get(keyOf(agentId, path)))!] as const)),
  );
}

function makeLink(path: string, agentId: string, facts: FileInfo): HTMLAnchorElement {
  const link = document.createElement("a");
  link.className = facts.kind === "folder" ? "file-link folder-link" : "file-link";
  link.href = "#";
  link.dataset.path = path;
  if (facts.kind === "folder") link.dataset.kind = "folder";
  link.dataset.reveal = path;
  link.dataset.revealAgent = agentId;
  link.title = path;
  link.textContent = linkName(path);
  return link;
}

const NEVER_IN = "a, pre, button, textarea, .katex, svg, math, .md-block";
const MOST = 40;

interface Spot {
  node: Text;
  start: number;
  end: number;
  text: string;
}

function spotsIn(root: Element): Spot[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const spots: Spot[] = [];
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    if (node.parentElement?.closest(NEVER_IN)) continue;
    const found = [...findPathCandidates(node.data), ...findFolderCandidates(node.data)];
    for (const { start, end, text } of found) spots.push({ node, start, end, text });
  }
  return spots;
}

/** Inline code that is one path and nothing else. */
function wholeCodes(root: Element): { element: Element; text: string }[] {
  return [...root.querySelectorAll("code")].flatMap((element) => {
    const text = (element.textContent ?? "").trim();
    if (element.closest("pre, a, .md-block") || element.querySelector("a")) return [];
    const [found] = [...findPathCandidates(text), ...findFolderCandidates(text)];
    return found?.text === text ? [{ element, text }] : [];
  });
}

/** Turns the paths in a drawn reply into links, where such a file or folder exists. */
export async function linkifyFiles(root: Element, agentId: string): Promise<void> {
  if (!agentId) return;
  const spots = spotsIn(root);
  const codes = wholeCodes(root);
  const texts = [...new Set([...spots, ...codes].map((one) => one.text))].slice(0, MOST);
  if (!texts.length) return;
  const facts = await check(agentId, texts);
  if (!root.isConnected) return;
  holdEarly(
    agentId,
    root,
    texts.filter((text) => !facts.get(text)),
  );

  for (const { element, text } of codes) {
    const found = facts.get(text);
    if (found) element.replaceChildren(makeLink(text, agentId, found));
  }
  // From the last to the first, so that the places of the others in the same text still hold.
  for (const { node, start, end, text } of spots.sort((a, b) => b.start - a.start)) {
    const found = facts.get(text);
    if (!found || !node.isConnected) continue;
    const middle = node.splitText(start);
    middle.splitText(end - start);
    middle.replaceWith(makeLink(text, agentId, found));
  }
}

/** Takes a click that landed on a file link; false leaves it to the caller. */
export function handleFileClick(event: MouseEvent | globalThis.MouseEvent, agentId: string): boolean {
  const link = (event.target as Element).closest<HTMLElement>(".file-link");
  const path = link?.dataset.path;
  if (!path) return false;
  event.preventDefault();
  if (link.dataset.kind === "folder") void run(() => qm.revealShow(agentId, path));
  else openFileEvent(agentId, path);
  return true;
}
