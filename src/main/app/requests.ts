import type { Asker, Handlers } from "../../bridge/table";
import type { DesktopWindow } from "../../desktop";
import { Refusal } from "../../shared/refusal";
import { keptFiles } from "../base/kept";
import { savingTrouble } from "../base/saving";
import { aboutApp } from "./home";
import type { Windows } from "./windows";

interface WindowRequestDeps {
  /** The main windows. */
  windows: Windows;
  /** Every window, whatever it is for. */
  all(): DesktopWindow[];
  chooseFolder(window: DesktopWindow): Promise<string | null>;
  openExternal(url: string): Promise<void>;
}

export function windowRequests({ windows, all, chooseFolder, openExternal }: WindowRequestDeps): Handlers {
  // What runs is what was started, whatever lies in its folder by now.
  const about = aboutApp();
  const windowOf = (asker: Asker) => windows.withId(asker.id) ?? windows.front();
  return {
    "window:new": async () => {
      await windows.open();
    },
    "window:reload": async (asker) =>
      all()
        .find(({ id }) => id === asker.id)
        ?.reload(),
    "pick-folder": async (asker) => {
      const window = windowOf(asker);
      return window ? chooseFolder(window) : null;
    },
    "open-external": (_asker, url) => openExternal(outsideAddress(url)),
    "app:info": () => about,
    "damaged:list": keptFiles,
    "saving:trouble": savingTrouble,
  };
}

/** An address that may leave the app for the person's browser, in its normalised form. */
export function outsideAddress(text: string): string {
  const url = new URL(text);
  const local = url.protocol === "http:" && ["localhost", "127.0.0.1"].includes(url.hostname);
  if (url.protocol === "https:" || local) return url.href;
  throw new Refusal("Only https links and local addresses can be opened from here.");
}
