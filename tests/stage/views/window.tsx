import { App } from "../../../src/renderer/shell/App";
import { Boundary, Outside } from "../../../src/renderer/shell/Boundary";
import { crew, FOLDER, stir } from "../crew";
import type { Scene } from "../stage";

const LONG = ["a-name-of-twenty-chr", "another-long-name-xx", "bo"];

const app = (scene: Partial<Scene>): Scene => ({ view: () => <App />, ...scene });
const selected = { "qm.selected": "agent-0" };

function Broken(): never {
  throw new Error("Cannot read properties of undefined (reading 'rows')");
}

export const scenes: Record<string, Scene> = {
  three: app({ answers: crew(), memory: selected, play: (stage) => stir(stage, 3) }),
  twenty: app({ answers: crew({ count: 20 }), play: (stage) => stir(stage, 20) }),
  "twenty-selected": app({ answers: crew({ count: 20 }), memory: selected, play: (stage) => stir(stage, 20) }),
  one: app({ answers: crew({ count: 1 }), play: (stage) => stir(stage, 1) }),
  none: app({ answers: crew({ count: 0 }) }),
  lobby: app({ answers: crew({ folder: null, count: 3 }) }),
  "no-office": app({
    answers: crew({ count: 20 }),
    memory: { ...selected, "qm.officeHidden": "1", "qm.termByFolder": JSON.stringify({ [FOLDER]: true }) },
    play: (stage) => stir(stage, 20),
  }),
  long: app({
    answers: crew({ folder: "/home/kim/a-project-whose-name-is-rather-long-for-a-bar", names: LONG }),
    memory: selected,
    play: (stage) => stir(stage, 3),
  }),
  setup: app({ answers: crew({ count: 0, done: false }) }),
  starting: app({}),
  broken: {
    view: () => (
      <Boundary>
        <Broken />
      </Boundary>
    ),
  },
  outside: { view: () => <Outside /> },
};
