// The frame of the large windows, over made-up content.
import { useState } from "react";
import { Check, SearchField, Segments, Switch, Tabs } from "../../../src/renderer/ui/Controls";
import { IconButton, OutlineIcon } from "../../../src/renderer/ui/Icons";
import { List, PickBar, Row } from "../../../src/renderer/ui/List";
import { usePicks } from "../../../src/renderer/ui/picks";
import { Detail, Empty, Room } from "../../../src/renderer/ui/Room";
import type { Scene } from "../stage";

/**
 * Given to controls that need a handler but change nothing here: closing the window, for one,
 * leaves it standing.
 */
const nothing = () => {};

/**
 * Each entry is name, description and number of uses. as const keeps them as fixed tuples, so that
 * Shelf can take them apart with a string, a string and a number. The names are also React keys
 * and must differ.
 */
const SKILLS = [
  ["release-notes", "Turns merged work into notes a customer reads", 24],
  ["accessible-forms", "Labels, errors and the keyboard in forms", 17],
  ["sql-review", "Looks for slow queries before they ship", 6],
  ["house-style", "How we word buttons, emails and errors", 21],
  ["picture-sizes", "Which sizes the shop serves, and why", 4],
] as const;

/** A list to pick from, and what it shows. */
function Shelf() {
  // Only moves the mark between the tabs; the list and the details stay the same whichever is
  // chosen.
  const [tab, setTab] = useState("skills");
  // Holds a name, not a row. Both groups list the same skills, so the name alone would mark two
  // rows; the test for Global below keeps the mark on one. A click on sql-review under shop
  // therefore marks the row under Global.
  const [open, setOpen] = useState<string>("release-notes");
  // Keeps what is typed in the field. The list isn't narrowed by it; Tasks below shows a search
  // that does so.
  const [search, setSearch] = useState("");
  // The heading on the right follows the open skill, while the figures are fixed. The table agrees
  // with them: 12 - 4 * i gives 12, 8 and 4 uses for ann, bob and cleo, which add up to the 24
  // above it.
  return (
    <Room
      title="Playbook and tools"
      lead="Skills, instructions and prompts kept once, for every program. A playbook says which an agent is told and when."
      onClose={nothing}
      bar={
        <>
          <Tabs
            label="Sections"
            value={tab}
            onChange={setTab}
            choices={[
              { value: "skills", label: "Skills" },
              { value: "servers", label: "MCP servers" },
              { value: "tools", label: "Tools" },
              { value: "playbook", label: "Playbook" },
              { value: "usage", label: "Usage" },
            ]}
          />
          <span className="end">
            <button type="button" className="btn small">
              <OutlineIcon name="reload" size={13} /> 1 agent needs a restart
            </button>
          </span>
        </>
      }
    >
      <div className="room-side" style={{ width: 436 }}>
        <div style={{ display: "flex", padding: "8px 8px 0 12px" }}>
          <SearchField label="Find an item" placeholder="Find an item…" value={search} onChange={setSearch} />
        </div>
        <List label="Items">
          {["Global", "shop"].map((group) => (
            <div key={group}>
              <div className="list-group">
                <strong>{group}</strong>
                <span className="faint cut">~/.claude · ~/.agents</span>
                <span className="faint num">1.2 MB</span>
              </div>
              {SKILLS.map(([name, about, times]) => (
                <Row
                  key={name}
                  name={name}
                  about={about}
                  mark={<i style={{ width: 6, height: 26, background: "var(--think)", borderRadius: 1 }} />}
                  end={<span className="num">{times}×</span>}
                  open={group === "Global" && open === name}
                  onOpen={() => setOpen(name)}
                />
              ))}
            </div>
          ))}
        </List>
      </div>
      <div className="room-main">
        <h3>{open}</h3>
        <div className="figures">
          <div>
            <span className="caption">Uses</span>
            <strong>24×</strong>
            <small>last 2 h ago</small>
          </div>
          <div>
            <span className="caption">Tokens</span>
            <strong>1,240</strong>
            <small>when read</small>
          </div>
        </div>
        <table className="data">
          <thead>
            <tr>
              <th>Agent</th>
              <th className="num">Uses</th>
            </tr>
          </thead>
          <tbody>
            {["ann", "bob", "cleo"].map((name, i) => (
              <tr key={name}>
                <td>{name}</td>
                <td className="num">{12 - 4 * i}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </Room>
  );
}

/**
 * A title is at once the row's key, its pick and the value of the opened task, so no two may be
 * the same. The scene that picks tasks also relies on their order.
 */
const TASKS = [
  "Gift cards at checkout",
  "How long may a basket hold stock?",
  "Say why a card was declined",
  "Sharp product pictures on phones",
  "Totals are off by a cent with a discount",
  "Send the invoice as a PDF",
];

/** A list with filters, picks and one opened thing. */
function Tasks() {
  // Only decides which filter button is pressed; the rows don't depend on it.
  const [who, setWho] = useState("Everyone");
  const [search, setSearch] = useState("");
  // The title of the task in the detail pane, or undefined when the pane is closed. It starts with
  // the first task, so the pane is open from the beginning.
  const [open, setOpen] = useState<string | undefined>(TASKS[0]);
  // Moves the mark among the detail's tabs; the facts and notes below stay. It lives here and not
  // in the pane, so the chosen tab outlasts closing the detail and opening another task.
  const [tab, setTab] = useState("overview");
  const [shown, setShown] = useState(true);
  // Case counts: Gift finds the first task, gift finds none. The opened task isn't tied to this
  // list, so its detail stays even when the search hides its row.
  const drawn = TASKS.filter((task) => task.includes(search));
  // Picks are made among the rows the search leaves, so the hook gets the narrowed list and not
  // TASKS.
  const picks = usePicks(drawn);
  // Has to stand after every hook. React expects the same hooks in the same order on each render,
  // and an earlier return would skip some of them once the room is closed.
  if (!shown) return null;
  // The foot is false while nothing is picked, which React draws as nothing, so the bar comes with
  // the first pick and goes when the picks are cleared. The detail likewise exists only while a
  // task is open.
  return (
    <Room
      title="Todos"
      closeLabel="Close todos"
      lead={
        <>
          What needs doing in this project, added by you and by agents.{" "}
          <b style={{ color: "var(--ask)" }}>2 need you.</b>
        </>
      }
      onClose={() => setShown(false)}
      bar={
        <>
          {["Everyone", "you", "ann", "bob", "cleo"].map((name) => (
            <button
              key={name}
              type="button"
              className="filter"
              aria-pressed={who === name}
              onClick={() => setWho(name)}
            >
              {name !== "Everyone" && <span className="spare">Made by</span>}
              {name}
            </button>
          ))}
          <span className="end">
            <button type="button" className="btn small">
              Tidy the board…
            </button>
            <SearchField label="Search todos" placeholder="Search todos…" value={search} onChange={setSearch} />
          </span>
        </>
      }
      foot={
        picks.picked.size > 0 && (
          <PickBar label="Selected tasks" count={picks.picked.size} onClear={picks.clear}>
            <button type="button" className="btn small primary">
              Mark done
            </button>
            <button type="button" className="btn small">
              Needs you
            </button>
            <button type="button" className="btn small danger soft">
              Delete
            </button>
          </PickBar>
        )
      }
    >
      <List label="Tasks" className="room-main">
        {drawn.map((task, i) => (
          <Row
            key={task}
            name={task}
            about={i % 2 ? "created 3h ago" : undefined}
            end={<span className="faint num">#{31 + i}</span>}
            open={task === open}
            pick={picks.of(task, task)}
            onOpen={() => setOpen(task)}
          />
        ))}
      </List>
      {open && (
        <Detail
          label="Task detail"
          line="todo#31 · Checkout"
          title={open}
          closeLabel="Close detail"
          onClose={() => setOpen(undefined)}
          tabs={
            <Tabs
              label="Task sections"
              value={tab}
              onChange={setTab}
              choices={[
                { value: "overview", label: "Overview" },
                {
                  value: "parts",
                  label: (
                    <>
                      Subtasks <b>4</b>
                    </>
                  ),
                },
                {
                  value: "activity",
                  label: (
                    <>
                      Activity <b>7</b>
                    </>
                  ),
                },
                { value: "ask", label: "Ask" },
              ]}
            />
          }
          foot={
            <>
              <button type="button" className="btn primary">
                Mark done
              </button>
              <button type="button" className="btn danger soft">
                Remove
              </button>
            </>
          }
        >
          <dl className="facts">
            <dt>Made by</dt>
            <dd>you · 2d ago · from your message</dd>
            <dt>Workflow run</dt>
            <dd>Feature · needs you</dd>
          </dl>
          <textarea className="field" rows={6} aria-label="Task notes" defaultValue="Codes have 16 characters." />
          <Check label="Needs you" onChange={nothing} />
        </Detail>
      )}
    </Room>
  );
}

/**
 * The slim form of the room: a list of pages on the left and a few controls on the right. The
 * heading follows the chosen page, but the controls are the same for each.
 */
function Settings() {
  // Has to be one of the keys of panes, or no row is marked as open.
  const [open, setOpen] = useState("Features");
  // One value drives both switches in opposite senses. At first Workflows is on and tracking is
  // off; turning tracking on calls setOn(false), which turns Workflows off.
  const [on, setOn] = useState(true);
  // Matches the value of one of the choices below, here the middle one.
  const [care, setCare] = useState("balanced");
  // Maps each page to its icon. as const keeps the icon names as literals, which OutlineIcon can
  // check, where plain strings would be too wide. Object.entries returns text keys in the order
  // written, so this is also the order of the list.
  const panes = { Features: "layers", Notifications: "flag", "Message box": "chat", Updates: "reload" } as const;
  return (
    <Room title="Settings" slim onClose={nothing}>
      <List label="Settings" className="room-side pages">
        <p className="caption">App</p>
        {Object.entries(panes).map(([name, icon]) => (
          <Row
            key={name}
            name={name}
            mark={<OutlineIcon name={icon} size={15} />}
            open={name === open}
            onOpen={() => setOpen(name)}
          />
        ))}
      </List>
      <div className="room-main">
        <h3>{open}</h3>
        <div style={{ display: "flex", gap: 16, padding: "16px 0" }}>
          <span className="grow">Workflows</span>
          <Switch label="Workflows" on={on} onChange={setOn} />
        </div>
        <div style={{ display: "flex", gap: 16, padding: "16px 0" }}>
          <span className="grow">Track requests as todos</span>
          <Switch label="Track requests as todos" on={!on} onChange={(off) => setOn(!off)} />
        </div>
        <Segments
          label="How much care a workflow takes"
          value={care}
          onChange={setCare}
          choices={[
            { value: "economy", label: "Economy" },
            { value: "balanced", label: "Balanced" },
            { value: "max", label: "Max" },
          ]}
        />
      </div>
    </Room>
  );
}

/**
 * Finds a pick box by its label, which is Select and the task's title. The title stands inside
 * double quotes in the selector, so it must not contain one itself. A title that isn't on the page
 * makes this throw instead of passing quietly.
 */
const press = (name: string) => document.querySelector<HTMLElement>(`[aria-label="Select ${name}"]`)!.click();

export const scenes: Record<string, Scene> = {
  side: { view: () => <Shelf /> },
  detail: { view: () => <Tasks /> },
  picked: {
    view: () => <Tasks />,
    // Picks the second and the fourth task, leaving one between them unpicked, and so brings up
    // the bar at the foot.
    play() {
      press(TASKS[1]!);
      // The pause lets React draw the first pick before the second press, which then starts from a
      // list that already has one.
      setTimeout(() => press(TASKS[3]!), 50);
    },
  },
  slim: { view: () => <Settings /> },
  empty: {
    // Needs no state, so it is written in place and not as a component: the only tab is always the
    // chosen one, and no button changes anything.
    view: () => (
      <Room
        title="Workflows"
        lead="What agents' pipelines did: runs, rounds, commits, cost and time."
        onClose={nothing}
        bar={
          <>
            <Tabs label="Workflows" value="runs" onChange={nothing} choices={[{ value: "runs", label: "Runs" }]} />
            <span className="end">
              <IconButton icon="reload" label="Look again" tip="Look again" onClick={nothing} />
            </span>
          </>
        }
        foot={<span className="note">Costs are what the programs report.</span>}
      >
        <Empty icon="workflow" title="No runs yet">
          A run appears here when an agent starts a task, or commits work it never announced. You can switch Workflows
          off in Settings, under Features.
        </Empty>
      </Room>
    ),
  },
};
