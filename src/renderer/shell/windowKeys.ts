// The window's own keys. They are heard before any element's.

import { flushSync } from "react-dom";
import { isWindowKey } from "../../shared/shortcuts";
import { answer, sleepOrWakeSelected, toNextWaiting } from "../state/agentActions";
import { useTeam } from "../state/agents";
import { hideOffice, showPanel, toggleBars, toggleTerminals, useLayout } from "../state/layout";
import { newWindow } from "../state/projectActions";
import { waitOf } from "../state/waits";
import { ADD_SELECTION_EVENT, type AddSelection } from "../ui/context";
import { covered, focusOn } from "../ui/keyboard";
import { isMac, matches, tabNumber } from "../ui/shortcuts";
import { listen } from "../ui/together";
import { VIEWS } from "./views";

/** Asks the views that show a selection to put it into the message; whether one of them did. */
function requestAddSelection(): boolean {
  const detail: AddSelection = { handled: false };
  window.dispatchEvent(new CustomEvent(ADD_SELECTION_EVENT, { detail }));
  return detail.handled;
}

/** Turns to the n-th tab of the side panel; false when there are fewer, or a dialog lies over them. */
function jumpToTab(number: number): boolean {
  if (document.querySelector("dialog[open]")) return false;
  // Hidden, the panel has no tabs to count.
  if (document.querySelector("main > aside[hidden]")) flushSync(showPanel);
  const tabs = [...document.querySelectorAll<HTMLElement>("aside [role=tab]")].filter(
    (tab) => tab.offsetParent !== null,
  );
  const tab = tabs[number - 1];
  // What had the keyboard goes out of sight; a view that wants it takes it from its tab.
  focusOn(tab);
  tab?.click();
  return tab !== undefined;
}

/** While another tab shows. A chat leads to its own cards, and a terminal's keys are its program's. */
function toAnswer(): boolean {
  const { selected } = useTeam.getState();
  const chats = [...document.querySelectorAll<HTMLElement>(".chat")];
  const isInSight = chats.some((chat) => chat.dataset.agent === selected && chat.checkVisibility());
  // The agent's profile card may stand open: it covers nothing there.
  if (!selected || isInSight || covered(document.querySelector(".profile-card"))) return false;
  if (!waitOf(selected)) return toNextWaiting(selected);
  answer(selected);
  return true;
}

function act(event: KeyboardEvent): boolean {
  const inside = (selector: string) => event.target instanceof Element && event.target.closest(selector) !== null;

  if (inside(".web-page") && !isWindowKey(event)) return false;
  if (VIEWS.some((view) => view.onKey?.(event))) return true;
  const windowKey = isMac() ? event.metaKey && !event.shiftKey : event.ctrlKey && event.shiftKey;
  if (windowKey && !event.altKey && event.key.toLowerCase() === "n") {
    newWindow();
    return true;
  }
  if (matches(event, "answer")) return !inside(".chat, .xterm") && toAnswer();
  if (matches(event, "add-selection")) return !inside(".monaco-editor") && requestAddSelection();

  const tab = tabNumber(event);
  if (tab !== undefined) return jumpToTab(tab);

  if (matches(event, "office")) {
    hideOffice(!useLayout.getState().officeOff);
    return true;
  }
  if (matches(event, "full-screen")) {
    toggleBars();
    return true;
  }
  if (matches(event, "sleep-wake")) {
    if (!event.repeat) sleepOrWakeSelected();
    return true;
  }
  if (event.ctrlKey && !event.metaKey && !event.altKey && event.key === "`") {
    toggleTerminals();
    return true;
  }
  return false;
}

export function listenForKeys(): () => void {
  const onKey = (event: KeyboardEvent) => {
    if (!act(event)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  return listen(window, "keydown", onKey, true);
}
