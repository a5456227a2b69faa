import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import { STANDARD, toRunWorkflow } from "../../../src/shared/workflows/definition";
import { runOf } from "../../../src/shared/workflows/fixture";
import { crew } from "../crew";
import type { Answers, Scene } from "../stage";

const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
const scene = (answers?: Answers, play?: () => void): Scene => ({
  answers: { ...crew({ count: 1 }), ...answers },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    await new Promise((resolve) => setTimeout(resolve, 500));
    open("settings");
    if (!play) return;
    await new Promise((resolve) => setTimeout(resolve, 1000));
    play();
  },
});

const titles = [
  "Gift cards at checkout",
  "Round once, at the end",
  "A search that forgives typing errors in long names",
];
const runs = titles.map((title, i) =>
  runOf(toRunWorkflow(STANDARD), [], { run: `r${i}`, name: ["ann", "bob", "cleo"][i], title }),
);

export const scenes: Record<string, Scene> = {
  features: scene(),
  office: scene(undefined, () => {
    const pages = [...document.querySelectorAll<HTMLElement>(".pages .list-row")];
    pages.find(({ textContent }) => textContent === "The office")?.click();
  }),
  todos: scene(
    { "prefs:get": async () => ({ ...(await crew()["prefs:get"]!()), todoTracking: "full", todoListLimit: 12 }) },
    () => document.querySelector(".list-limit")?.scrollIntoView(),
  ),
  "workflows-off": scene(
    {
      "prefs:get": async () => {
        const prefs = await crew()["prefs:get"]!();
        return { ...prefs, workflows: { ...prefs.workflows, enabled: true } };
      },
      "workflows:summary": () => ({ version: "1", runs, open: 3, spend: {}, unapproved: [] }),
    },
    () => press(".setting .switch"),
  ),
};
