/*
 * Opens the app's settings on a chosen pane and, in some scenes, goes on to press or scroll to
 * something there. Answers given by a scene are laid over those of a crew of one, so a scene
 * states only what differs. The window is opened through the app's state after a first wait, and a
 * further step follows only after a second one.
 */
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { GitInfo } from "../../../src/shared/code";
import type { IdentityState } from "../../../src/shared/projects";
import { STANDARD, toRunWorkflow } from "../../../src/shared/workflows/definition";
import { runOf } from "../../../src/shared/workflows/fixture";
import { crew, FOLDER } from "../crew";
import type { Answers, Scene } from "../stage";

/**
 * Clicks the first match in the document, and does nothing if there is none.
 */
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
const scene = (answers?: Answers, play?: () => void, pane?: string): Scene => ({
  answers: { ...crew({ count: 1 }), ...answers },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    await new Promise((resolve) => setTimeout(resolve, 500));
    open("settings", { pane });
    if (!play) return;
    // The step looks for elements of the opened pane, so the pane has to be drawn first. The step
    // comes about 1.5 seconds after the start.
    await new Promise((resolve) => setTimeout(resolve, 1000));
    play();
  },
});

const titles = [
  "Gift cards at checkout",
  "Round once, at the end",
  "A search that forgives typing errors in long names",
];
/**
 * Gives one run for each title: r0 by ann, r1 by bob and r2 by cleo. A fourth title would have no
 * name to go with it.
 */
const runs = titles.map((title, i) =>
  runOf(toRunWorkflow(STANDARD), [], { run: `r${i}`, name: ["ann", "bob", "cleo"][i], title }),
);

/**
 * Eight numbered lines of the same text, joined into one string as the houseRules preference.
 */
const RULES = Array.from(
  { length: 8 },
  (_, i) => `${i + 1}. Commit in small steps, and say in each message what changed for the people who use it.`,
).join("\n");

const git: GitInfo = { source: "system", bin: "/usr/bin/git", version: "2.47.3" };
/**
 * byProject ties the crew's folder to the profile work. Only that profile's login is among the
 * logins; the one of club is missing there, so the two profiles differ in more than the length of
 * their names.
 */
const people: IdentityState = {
  identity: {
    profiles: [
      { id: "work", name: "Work", login: "kim-at-work", gitName: "Kim Winter", gitEmail: "kim@example.com" },
      {
        id: "club",
        name: "The chess club's website & its newsletter",
        login: "queens-gambit-accepted-by-everyone",
        gitName: "Kim “Königin” Winter",
        gitEmail: "the-whole-club-and-all-its-friends@chess.example.org",
      },
    ],
    byProject: { [FOLDER]: "work" },
  },
  logins: [{ login: "kim-at-work", active: true }],
};

/**
 * Each name in the list serves twice, as the scene's name and as the pane to open, so it has to be
 * a pane the settings know. All seven scenes share the same answers.
 */
export const scenes: Record<string, Scene> = {
  features: scene(),
  ...Object.fromEntries(
    ["office", "notifications", "new-agents", "at-work", "programs", "house-rules", "identity"].map((pane) => [
      pane,
      scene(
        {
          "identity:state": () => people,
          "git:info": () => git,
          "prefs:get": async () => ({ ...(await crew()["prefs:get"]!()), houseRules: RULES }),
        },
        undefined,
        pane,
      ),
    ]),
  ),
  "no-identity": scene(
    { "identity:save": (identity) => ({ identity, logins: people.logins }) },
    () => press(".settings .btn"),
    "identity",
  ),
  todos: scene(
    { "prefs:get": async () => ({ ...(await crew()["prefs:get"]!()), todoTracking: "full", todoListLimit: 12 }) },
    () => document.querySelector(".count-field")?.scrollIntoView(),
  ),
  "workflows-off": scene(
    {
      "prefs:get": async () => {
        const prefs = await crew()["prefs:get"]!();
        // Starts with workflows on, whatever the crew's preferences say, so that the press on the
        // first switch begins from a known state. The inner spread keeps the other workflow
        // preferences.
        return { ...prefs, workflows: { ...prefs.workflows, enabled: true } };
      },
      "workflows:summary": () => ({ version: "1", runs, open: 3, spend: {}, unapproved: [], letOut: [] }),
    },
    () => press(".setting .switch"),
  ),
};
