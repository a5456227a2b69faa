// The library window's views of skills that other programs keep, each by itself.
import { type ReactNode, useState } from "react";
import { AgyChip } from "../../../src/renderer/library/AgyChip";
import { spineColour } from "../../../src/renderer/library/libraryShelf";
import { SkillBulk } from "../../../src/renderer/library/skills/SkillBulk";
import { SkillFooter } from "../../../src/renderer/library/skills/SkillFooter";
import { SkillInstall } from "../../../src/renderer/library/skills/SkillInstall";
import { FoundReader, SkillOverview } from "../../../src/renderer/library/skills/SkillOverview";
import { SkillWhere } from "../../../src/renderer/library/skills/SkillWhere";
import { AddItemMenu } from "../../../src/renderer/ui/AddItemMenu";
import { qm } from "../../../src/renderer/ui/qm";
import { Room } from "../../../src/renderer/ui/Room";
import type { ListedItem } from "../../../src/shared/library/items";
import type { SkillPlaces, TargetId } from "../../../src/shared/library/skills";
import type { ItemUsage } from "../../../src/shared/library/uses";
import { FOLDER } from "../crew";
import { FOUND, ITEMS, library } from "../library";
import type { Answers, Scene } from "../stage";

const nothing = () => {};
/**
 * Gives React and the delayed answers time to settle between the steps of a play.
 */
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Looks up by id, although the argument is called a name. An unknown id gives undefined in spite
 * of the assertion, and the view then breaks on its first use.
 */
const named = (name: string) => ITEMS.find(({ id }) => id === name)!;
/**
 * Takes the first button in page order whose text contains the words, so they must be distinctive
 * enough not to hit an earlier one. With no match the click that follows throws, which stops the
 * play at that step.
 */
const button = (words: string) =>
  [...document.querySelectorAll<HTMLElement>("button")].find((one) => one.textContent?.includes(words))!;

/**
 * Puts a view into the room's two columns: side is the shelf, children the reader. Either may be
 * left out, and its column stays empty.
 */
function Frame({ side, children }: { side?: ReactNode; children?: ReactNode }) {
  return (
    <Room title="Playbook and tools" onClose={nothing} bar={<AgyChip onOpen={nothing} />}>
      <div className="room-side shelf">{side}</div>
      <div className="stack room-main reader">{children}</div>
    </Room>
  );
}

/** Keeps the links as the app would. */
function Overview({ item, original }: { item: ListedItem; original?: string }) {
  const [places, setPlaces] = useState<SkillPlaces>();
  const [use, setUse] = useState<ItemUsage>();
  // Nothing is drawn until the places have arrived, so the code below can rely on them. The usage
  // is a separate request and may come later or hold no entry for this item; until then use is
  // undefined.
  if (!places) {
    void (qm.library.places(FOLDER) as Promise<SkillPlaces>).then(setPlaces);
    void qm.library.usage30().then((uses) => setUse(uses.find(({ id }) => id === item.id)));
    return null;
  }
  // Changes one target of one skill and copies each level on the way, since React needs a new
  // object to draw again. For example, link("project", false) on release-notes sets its "project"
  // state to "none" and leaves its other states and the other skills as they were.
  const link = (target: TargetId, on: boolean) =>
    setPlaces({
      ...places,
      skills: places.skills.map((skill) =>
        skill.id === item.id ? { ...skill, states: { ...skill.states, [target]: on ? "linked" : "none" } } : skill,
      ),
    });
  // Switching on empties the list and switching off makes it just this item's id, which is enough
  // while the page holds a single skill.
  const claude = (on: boolean) => setPlaces({ ...places, claudeOff: on ? [] : [item.id] });
  return (
    <div className="stack item-page">
      <div className="stack details">
        <SkillOverview
          {...{ item, use, places, original, busy: false, folder: FOLDER, onChanged: nothing, onUseOriginal: nothing }}
          where={
            <SkillWhere
              id={item.id}
              colour={spineColour(item.name)}
              dir={item.place?.real ?? item.dir}
              places={places}
              onClaude={claude}
              onLink={link}
              busy={false}
            />
          }
          footer={<SkillFooter item={item} busy={false} onRemove={nothing} onDeleted={nothing} />}
        />
      </div>
    </div>
  );
}

function Adding() {
  // Holds what the menu last passed to onAdd, so the line under the menu proves that a pick came
  // through. The menu's added set is fixed at "house-style" and does not grow with picks.
  const [last, setLast] = useState("");
  return (
    <>
      <AddItemMenu items={ITEMS} added={new Set(["house-style"])} onAdd={setLast} />
      {last && <p>Added {last}</p>}
    </>
  );
}

/**
 * Shared by the scenes below. The entries after library() replace its own of the same name.
 */
const answers: Answers = {
  ...library(),
  "library:install-list": () => [
    { name: "pdf-tools", description: "Reads, fills and joins PDF files. Use it for forms." },
    { name: "release-notes", description: "Turns merged work into notes that customers read" },
  ],
  "library:install": async () => {
    // Long enough for the busy state to be seen before the result.
    await pause(200);
    const page = window as { failing?: boolean };
    if (page.failing) {
      // The flag is cleared before the throw, so a driver that sets window.failing gets one
      // failure and the next try succeeds.
      page.failing = false;
      throw new Error("npx was not found.");
    }
    return { names: ["pdf-tools"], added: ["new-one"], skipped: [] };
  },
  "library:skill-removal-plan": () => ({
    steps: [
      { action: "link", target: "claude", dir: "/home/kim/.claude/skills", label: "Claude (outside the app)" },
      { action: "unlink", target: "project", dir: `${FOLDER}/.agents/skills`, label: "This project (Antigravity)" },
    ],
    left: [`${FOLDER}/.claude/skills`],
  }),
  "library:skill-removal": () => {
    // The plan can be shown but carrying it out is refused, so the "removal" scene ends with this
    // message on the page.
    throw new Error("The folders changed since you were shown them. Look again.");
  },
  "library:delete-plan": () => ({
    id: "money",
    name: "money",
    files: [{ path: `${FOLDER}/.claude/skills/money`, bytes: 48_000 }],
    links: ["/home/kim/.claude/skills/money"],
    rules: 1,
    tracked: true,
  }),
};

const scene = (view: () => ReactNode, play: Scene["play"] = nothing): Scene => ({ answers, view, play });
/**
 * The handlers report what they were given: two folders come back as "Added 2.", and removed ids
 * are listed by name.
 */
const bulk = (mode: "add" | "remove") => (
  <SkillBulk
    mode={mode}
    items={ITEMS}
    found={FOUND}
    onOpen={nothing}
    onBack={nothing}
    onAdd={async (dirs) => ({ text: `Added ${dirs.length}.` })}
    onRemove={async (ids) => ({ text: `Removed ${ids.join(", ")}.` })}
  />
);
/**
 * One element serves three scenes. It is only a description, so each mount still starts with its
 * own state.
 */
const install = <SkillInstall onClose={nothing} onInstalled={() => pause(10)} onLinkClaude={nothing} />;

async function look() {
  const field = document.querySelector<HTMLInputElement>(".install input")!;
  // The prototype's setter is used because React ignores an input event when the value was
  // assigned through the element itself.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(field, "acme/skills");
  field.dispatchEvent(new Event("input", { bubbles: true }));
  // The typed text has to be rendered before the button is pressed, and the list has to arrive
  // before a caller looks for ".offered input".
  await pause(50);
  button("Look inside").click();
  await pause(100);
}

export const scenes: Record<string, Scene> = {
  overview: scene(() => (
    <Frame>
      <Overview item={named("release-notes")} />
    </Frame>
  )),
  copy: scene(() => (
    <Frame>
      <Overview item={named("invoice-layout")} original="/home/kim/.agents/skills/invoice-layout" />
    </Frame>
  )),
  removal: scene(
    () => (
      <Frame>
        <Overview item={named("release-notes")} />
      </Frame>
    ),
    async () => {
      // Overview draws nothing until its places are there, so the button does not exist at first.
      await pause(200);
      button("Keep one global").click();
      await pause(100);
      // This button belongs to the ".removal" part, which the click before has to bring up.
      document.querySelector<HTMLElement>(".removal .danger")!.click();
    },
  ),
  delete: scene(
    () => (
      <Frame>
        <Overview item={named("money")} />
      </Frame>
    ),
    async () => {
      await pause(200);
      button("Delete…").scrollIntoView();
      button("Delete…").click();
    },
  ),
  found: scene(() => (
    <Frame side={install}>
      <FoundReader skill={FOUND[2]!} busy={false} onAdd={nothing} />
    </Frame>
  )),
  offered: scene(
    () => <Frame side={install} />,
    async () => {
      await look();
      document.querySelector<HTMLElement>(".offered input")!.click();
    },
  ),
  installed: scene(
    () => <Frame side={install} />,
    async () => {
      await look();
      document.querySelector<HTMLElement>(".offered input")!.click();
      await pause(50);
      // The label carries the number of ticked skills, so it matches only after the one box above
      // is ticked and drawn.
      button("Install 1 skill").click();
      // Outlasts the 200 ms install answer and the 10 ms of onInstalled, so play ends with the
      // result showing.
      await pause(500);
    },
  ),
  add: scene(
    () => <Frame side={bulk("add")} />,
    async () => {
      document.querySelector<HTMLElement>(".bulk .check input")!.click();
      await pause(50);
      // The count must be 2 after that single click. A change to FOUND can alter it, and then no
      // button is found.
      button("Add 2 as links").click();
    },
  ),
  remove: scene(
    () => <Frame side={bulk("remove")} />,
    async () => {
      // The two names give the count in "Remove 2" below; change them together.
      for (const name of ["money", "invoice-layout"])
        document.querySelector<HTMLElement>(`[aria-label="Select ${name}"]`)!.click();
      await pause(50);
      button("Remove 2").click();
    },
  ),
  menu: scene(
    () => (
      <Frame>
        <Adding />
      </Frame>
    ),
    () => button("Add an item").click(),
  ),
};
