// What the window knows of the agents' pages, and what the person does with them.
import { create } from "zustand";
import type { DevServer } from "../../shared/devServer";
import type { BrowserActivity, PreviewState } from "../../shared/preview";
import { isWebUrl, webAddress } from "../../shared/webAddress";
import { select } from "../state/agentActions";
import { useTeam } from "../state/agents";
import { showPanel, showView, useLayout } from "../state/layout";
import { settingNow } from "../state/preferences";
import { focusedElement } from "../ui/focus";
import { qm } from "../ui/qm";
import { typingIn } from "../ui/shortcuts";
import { run } from "../ui/toasts";
import { joined, opensPreview } from "./activity";

type ByAgent<T> = Readonly<Record<string, T | undefined>>;

interface Pages {
  states: ByAgent<PreviewState>;
  busy: ByAgent<BrowserActivity>;
  servers: ByAgent<DevServer[]>;
}

const NOTHING: Pages = { states: {}, busy: {}, servers: {} };
export const usePages = create<Pages>(() => NOTHING);

const setState = (state: PreviewState) =>
  usePages.setState(({ states }) => ({ states: { ...states, [state.agentId]: state } }));

/** What was pushed since is newer than the answer. */
export async function askState(agentId: string): Promise<void> {
  const before = usePages.getState().states[agentId];
  const state = await qm.previewState(agentId);
  if (state && usePages.getState().states[agentId] === before) setState(state);
}

/** Brings the agent's Preview before the person. */
export function showPreview(agentId: string): void {
  // Picking the agent again would put what it waits for over the page.
  if (useTeam.getState().selected !== agentId) select(agentId);
  showPanel();
  showView("preview");
}

/** The person is in the middle of a text, or in a terminal: no tab may take the keyboard from there. */
function isWriting(): boolean {
  const focused = focusedElement();
  if (!typingIn(focused) || focused!.closest(".web-page")) return false;
  if (focused!.closest(".xterm")) return true;
  return focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement
    ? focused.value !== ""
    : !focused!.querySelector(".cm-placeholder");
}

/** Shows the Preview of the agent that the person looks at, unless that would interrupt them; whether it shows. */
function offerPreview(agentId: string): boolean {
  if (useTeam.getState().selected !== agentId) return false;
  if (useLayout.getState().view !== "preview" && isWriting()) return false;
  showPreview(agentId);
  return true;
}

export const loadPage = (agentId: string, url: string) => run(() => qm.loadPreview(agentId, url));

/** The path of a page or PDF that the agent can read, or a web address: "report.pdf" and "readme.md" could be either. */
export async function loadTyped(agentId: string, typed: string): Promise<void> {
  const text = typed.trim();
  const [file] = isWebUrl(text) ? [] : await qm.fileInfo(agentId, [text]);
  const isPage = file?.kind === "html" || file?.kind === "pdf";
  const isOther = file && !isPage && file.kind !== "folder";
  const address = isPage ? (await qm.fileUrl(agentId, file.path)).url : !isOther && webAddress(text);
  if (!address) throw new Error(`“${text}” is neither a web address nor a page or PDF in the agent's folder.`);
  await qm.loadPreview(agentId, address);
}

/** A page or PDF that the agent opened: it shows at once where the person looks at that agent. */
async function onOpenPage(agentId: string, path: string): Promise<void> {
  const { url } = await qm.fileUrl(agentId, path);
  await qm.loadPreview(agentId, url);
  offerPreview(agentId);
}

function onActivity(activity: BrowserActivity): void {
  const { agentId } = activity;
  const { busy } = usePages.getState();
  const wanted = settingNow("openPreviewOnBrowse");
  if (wanted && opensPreview(busy[agentId], activity)) offerPreview(agentId);
  usePages.setState({ busy: { ...busy, [agentId]: joined(busy[agentId], activity) } });
}

/** Hears of the agents' pages and servers; what it returns stops that. */
export function followPages(): () => void {
  let told = false;
  const stops = [
    qm.onPreviewState(setState),
    qm.onBrowserActivity(onActivity),
    qm.onOpenPage((agentId, path) => void onOpenPage(agentId, path).catch(() => {})),
    qm.onServers((servers) => {
      told = true;
      usePages.setState({ servers });
    }),
  ];
  void qm.getServers().then(
    (servers) => told || usePages.setState({ servers }),
    () => {},
  );
  return () => {
    for (const stop of stops) stop();
    usePages.setState(NOTHING, true);
  };
}

/** A local page is served under an address that nobody knows: it is called by its file's name. */
export function pageName(url: string): string {
  const file = /^http:\/\/127\.0\.0\.1:\d+\/[0-9a-f]{32}\/([^?#]+)/.exec(url)?.[1];
  try {
    return file ? decodeURIComponent(file) : url;
  } catch {
    return url;
  }
}

/** "localhost:5173/cart": the host, and the path where there is one. */
export function shortAddress(url: string): string {
  const name = pageName(url);
  if (!isWebUrl(name)) return name;
  const { host, pathname } = new URL(name);
  return pathname === "/" ? host : host + pathname;
}
