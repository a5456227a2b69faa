/*
 * Draws the list of agents beside the chat, with rows for the office, the allowance and the
 * terminal. It has three shapes: open at its full width, slim, and a peek, in which a slim list
 * spreads while the pointer or the focus is in it. The peek is the one thing kept here; selection,
 * slimness and width belong to the caller and change through callbacks. What a row says is worked
 * out from the agent's state, its mark and what it asks.
 */
import { useEffect, useRef, useState } from "react";
import { isNews, type Mark, withCutOff } from "../state/finished";
import { type LimitView, shareLeft } from "../ui/allowance";
import { Grip } from "../ui/Grip";
import { OutlineIcon } from "../ui/Icons";
import { Lights } from "../ui/Lights";
import { Face, type FaceState } from "./Face";
import "./rail.css";

interface RailAgent {
  id: string;
  name: string;
  state: FaceState;
  /** Its work was cut off, and it didn't go on since. */
  cutOff?: boolean;
  /**
   * An agent without a role is drawn as a senior.
   */
  role?: "boss" | "senior";
}

interface OfficeRailProps {
  agents: RailAgent[];
  selected: string | null;
  marks: Readonly<Record<string, Mark>>;
  /** What an agent waits for, in a word. */
  asks: Readonly<Record<string, string>>;
  /**
   * Folded to a narrow strip. The caller flips it on onSlim.
   */
  slim: boolean;
  onSlim(): void;
  /** The keys that bring the office back. */
  officeKeys: string;
  onShow(): void;
  onSelect(id: string): void;
  /** The selected agent's allowance. */
  usage?: { five: LimitView; week: LimitView; account?: string };
  /**
   * Left out, the list takes its standard width of 224.
   */
  width?: number;
  /**
   * Undefined means back to the standard width, not a width of nothing.
   */
  onWidth(width: number | undefined): void;
  terminalOpen: boolean;
  /**
   * Without it the terminal's row isn't drawn at all.
   */
  onTerminal?(): void;
  onRead(id: string): void;
}

/**
 * An empty bubble draws none, so idle and blocked agents show just their word.
 */
const STATES: Record<FaceState, { word: string; bubble: string }> = {
  waiting: { word: "waiting for you", bubble: "?" },
  working: { word: "working", bubble: "..." },
  asleep: { word: "asleep", bubble: "zz" },
  idle: { word: "idle", bubble: "" },
  blocked: { word: "blocked", bubble: "" },
};

const WIDTH = 224;
const SLIM = 60;
/**
 * Grace after the pointer or focus leaves, so that a short slip over the edge doesn't fold the
 * peek.
 */
const LEAVE_MS = 300;

/**
 * Whole pixels from 176 to 360: 150 becomes 176, 250.6 becomes 251 and 400 becomes 360. The grip
 * below states the same two limits, so change them together.
 */
const clampRail = (width: number) => Math.round(Math.max(176, Math.min(360, width)));

/**
 * "2h" gives "resets in 2h", while "reset" and "now" both give "resets now". Without a time the
 * text is empty, and the callers' checks then drop it.
 */
function resets({ reset }: LimitView): string {
  if (!reset) return "";
  return reset === "reset" || reset === "now" ? "resets now" : `resets in ${reset}`;
}

function Allowance({ label, name, reading }: { label: string; name: string; reading: LimitView }) {
  // Without a reading no light is lit, but the text shows a dash, so that it isn't taken for an
  // allowance used up.
  const left = reading.pct === null ? 0 : shareLeft(reading.pct);
  const when = resets(reading);
  return (
    <div
      className="allowance"
      title={`${name}: ${reading.pct === null ? "no reading" : `${left}% left`}${when && `, ${when}`}`}
    >
      <span>{label}</span>
      <Lights left={left} level={reading.level} count={12} />
      <span className="left">{reading.pct === null ? "—" : `${left}%`}</span>
      {when && <small>{when}</small>}
    </div>
  );
}

/** The agents at the left of the chat while the office is hidden. */
export function OfficeRail(props: OfficeRailProps) {
  const { agents, selected, marks, asks, slim, usage, width = WIDTH, terminalOpen, onTerminal } = props;
  const rail = useRef<HTMLElement>(null);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [peeked, setPeeked] = useState(false);
  // Counts just while slim, so opening the list for good ends the peek whatever the stored value.
  const peek = slim && peeked;
  // Stops a pending fold when the list goes away.
  useEffect(() => () => clearTimeout(leaving.current), []);
  // A new one comes last, and a key leads to any of them.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row is that of the selected one
  useEffect(() => {
    // Runs after drawing, when the new row is already marked as pressed. There may be no such row,
    // as selected can be null. "nearest" leaves the list alone if the row is in view.
    rail.current!.querySelector(".rail-agents [aria-pressed=true]")?.scrollIntoView({ block: "nearest" });
  }, [selected]);

  // Coming back within the grace time cancels the fold.
  const enter = () => {
    clearTimeout(leaving.current);
    if (slim) setPeeked(true);
  };
  // Pointer and focus both end up here, so the earlier timer is dropped first and one at most is
  // pending. A focus that moves to another element of the list doesn't count as leaving.
  const leave = () => {
    clearTimeout(leaving.current);
    leaving.current = setTimeout(() => setPeeked(false), LEAVE_MS);
  };

  // A peek is as wide as the open list but takes a negative margin for the difference: at 224 that
  // is 60 - 224 = -164. It so takes up just the slim 60 in the row and lies over its neighbour
  // without pushing it.
  const open = !slim || peek;
  return (
    <nav
      ref={rail}
      className={`stack rail ${open ? "" : "slim"} ${peek ? "peek" : ""}`}
      aria-label="Agents"
      style={open ? { width, marginRight: peek ? SLIM - width : undefined } : undefined}
      onPointerEnter={enter}
      onPointerLeave={leave}
      onFocus={enter}
      onBlur={(event) => !rail.current?.contains(event.relatedTarget) && leave()}
    >
      <button
        type="button"
        className="list-row brightens rail-row"
        aria-label="Show the office"
        title={`Show the office (${props.officeKeys})`}
        onClick={props.onShow}
      >
        <span className="centred tile">
          <OutlineIcon name="office" />
        </span>
        <span className="words">Office</span>
      </button>
      <div className="caption rail-caption">{open ? "Agents" : agents.length}</div>
      <div className="stack rail-agents fade-below">
        {agents.map(({ id, name, state, cutOff, role = "senior" }) => {
          const mark = marks[id];
          const ask = asks[id];
          // An agent that asks something never counts as resting, and neither does a blocked one.
          const rests = !ask && (state === "idle" || state === "asleep");
          const finished = rests && isNews(state, mark, cutOff);
          const now = STATES[state].word;
          // The first that applies wins: the question, then "finished", then the resting word with
          // a possible cut-off, then the plain word. A working agent without a question thus reads
          // "working".
          const word = ask ?? (finished ? "finished" : rests ? withCutOff(now, state, cutOff) : now);
          return (
            <div key={id} className="rail-cell">
              <button
                type="button"
                className="list-row brightens rail-row"
                aria-label={name}
                aria-pressed={id === selected}
                data-opens-card={id === selected || undefined}
                title={open ? undefined : name}
                onClick={() => props.onSelect(id)}
              >
                <span className="centred tile">
                  <Face id={id} role={role} state={state} />
                  {mark && <span className={`mark ${mark}`} />}
                </span>
                <span className="text-plain medium words">
                  <span className="cut">{name}</span>
                  <small className={ask ? "ask text-ask" : finished ? "done text-ok" : ""}>{word}</small>
                </span>
                {STATES[state].bubble && mark !== "done" && (
                  <span className={`count bubble ${state}`} aria-hidden="true">
                    {STATES[state].bubble}
                  </span>
                )}
              </button>
              {mark === "done" && (
                <button
                  type="button"
                  className="icon-btn small read"
                  aria-label={`Mark ${name} as read`}
                  data-hint="Mark as read"
                  onClick={() => props.onRead(id)}
                >
                  <OutlineIcon name="tick" size={12} />
                </button>
              )}
            </div>
          );
        })}
      </div>
      {usage && (
        <div className="rail-usage" role="group" aria-label="Usage left on this account">
          <div className="caption rail-caption">Allowance{usage.account && ` · ${usage.account}`}</div>
          <Allowance label="5H" name="5-hour" reading={usage.five} />
          <Allowance label="WK" name="Weekly" reading={usage.week} />
        </div>
      )}
      {onTerminal && (
        <button
          type="button"
          className="list-row brightens rail-row"
          aria-label="Terminal"
          aria-pressed={terminalOpen}
          title={terminalOpen ? "Hide the terminal; its shells keep running" : "Open the terminal beside the chat"}
          onClick={onTerminal}
        >
          <span className="centred tile">
            <OutlineIcon name="terminal" />
          </span>
          <span className="words">Terminal</span>
        </button>
      )}
      <button
        type="button"
        className="list-row brightens rail-row"
        aria-label={slim ? "Open the list" : "Fold the list"}
        aria-expanded={!slim}
        title={slim ? "Open the list" : "Fold the list"}
        onClick={() => {
          // A peek left set would spread the list again as soon as it is folded the next time.
          setPeeked(false);
          props.onSlim();
        }}
      >
        <span className={`centred tile ${slim ? "unfold" : "fold"}`}>
          <OutlineIcon name="chevron" />
        </span>
        <span className="words">Fold</span>
      </button>
      {!slim && (
        <Grip
          className="rail-sizer"
          label="Resize the agent list"
          min={176}
          max={360}
          value={width}
          steps={{ ArrowLeft: -20, ArrowRight: 20 }}
          onGrab={() => {
            // The left edge is measured once, at the grab, and each move is taken from it: a
            // pointer at 300 with the edge at 40 gives a width of 260.
            const { left } = rail.current!.getBoundingClientRect();
            return (at) => props.onWidth(clampRail(at.clientX - left));
          }}
          onStep={(by) => props.onWidth(clampRail(width + by))}
          onReset={() => props.onWidth(undefined)}
        />
      )}
    </nav>
  );
}
