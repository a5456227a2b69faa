// Where a task stands: a station for each of its steps, with the agent's figure.
import { type RefObject, useLayoutEffect, useRef } from "react";
import { counted } from "../../../shared/words";
import type { StepKind } from "../../../shared/workflows/definition";
import { PixelSprite } from "../../pixel/PixelImage";
import { useReadFirst } from "../../prompts/useReadFirst";
import type { LandingPill, Station, Track } from "../../state/runs/track";
import { SmallButton } from "../../ui/Controls";
import { whole } from "../../ui/device";
import { OutlineIcon } from "../../ui/Icons";
import type { IconName } from "../../ui/icons";
import { qm } from "../../ui/qm";
import { run } from "../../ui/toasts";
import { onResize } from "../../ui/together";
import "./track.css";

/**
 * Icons by kind of step. `StationMark` falls back to these where `MARK` has nothing for the state,
 * so they show at the present station and at those to come.
 */
const ICON: Record<StepKind, IconName> = {
  plan: "file",
  work: "terminal",
  approve: "tick",
  check: "tick",
  audit: "search",
  pr: "flag",
  merge: "flag",
};

/**
 * Comes before the step's own icon. It is partial on purpose: `now` and `next` have no entry, and
 * the fallback to `ICON` depends on that.
 */
const MARK: Partial<Record<Station["state"], IconName>> = {
  done: "tick",
  trouble: "tick",
  failed: "cross",
  skipped: "forward",
};

/**
 * Typed over the full set of states, so a new state doesn't compile until it has a word here. The
 * word ends up in the tooltip and in the text for screen readers.
 */
const WORD: Record<Station["state"], string> = {
  done: "met",
  trouble: "met after trouble",
  failed: "failed",
  now: "here now",
  next: "not yet",
  skipped: "skipped",
};

/**
 * Joins the state's word with how often the step was turned back. A plan with one try that is now
 * `done` gives "met, sent back once"; a check in the same place gives "met, failed once".
 */
function wordingOf({ state, tries, kind }: Station): string {
  // Without tries the bare word is enough, and `counted` isn't asked about zero.
  if (!tries) return WORD[state];
  const times = tries === 1 ? "once" : counted(tries, "time");
  return `${WORD[state]}, ${kind === "plan" ? "sent back" : "failed"} ${times}`;
}

/** What there is to say of the track, one text at most. */
export const saidOf = ({ waiting, trouble, note }: Track, landing?: LandingPill) =>
  landing?.text ?? waiting ?? trouble ?? note;

/**
 * Decides whether the way to the following station is lit. The first station has no predecessor
 * and asks with undefined, which gives false. A failed station doesn't count as behind, so the way
 * after it stays unlit.
 */
export const isBehind = (station?: Station) => !!station && ["done", "trouble", "skipped"].includes(station.state);

/** The figure as the office shows it. */
export const Figure = ({ agentId, scale }: { agentId: string; scale: number }) => (
  <span className="figure">
    {/* biome-ignore lint/a11y/useValidAriaRole: its place in the office */}
    <PixelSprite name={agentId} role="senior" scale={whole(scale)} />
  </span>
);

interface StationProps {
  station: Station;
  size: number;
  /** What the person can do there is open. */
  picked?: boolean;
  /** The track waits for somebody. */
  asks: boolean;
  /** Makes the present station a button. */
  onNow?(): void;
}

/**
 * `RunTrack` hands `onNow` to all its stations alike. The state is checked here, so just the
 * present one turns into a button and the others stay plain text.
 */
export function StationMark({ station, size, picked, asks, onNow }: StationProps) {
  const { name, kind, state, tries } = station;
  const wording = wordingOf(station);
  const inside = (
    <>
      <OutlineIcon name={MARK[state] ?? ICON[kind]} size={size} />
      {tries && <b>{tries}</b>}
      <span className="name cut">{name}</span>
      <span className="sr"> ({wording})</span>
    </>
  );
  // Shared by both branches, so that a station keeps its classes when it changes between text and
  // button.
  const look = `station ${state} ${picked ? "picked" : ""} ${asks ? "asks" : ""}`;
  if (state !== "now" || !onNow)
    return (
      <span className={look} title={`${name}: ${wording}`}>
        {inside}
      </span>
    );
  return (
    <button
      type="button"
      className={look}
      title={`${name}: ${wording}`}
      aria-label={`What "${name}" needs`}
      aria-expanded={picked}
      onClick={onNow}
    >
      {inside}
    </button>
  );
}

/**
 * `landing` goes before the track's own words wherever both have something to say, in the text as
 * well as in the choice of the pill.
 */
interface RunTrackProps {
  track: Track;
  agentId: string;
  agentName: string;
  landing?: LandingPill;
  /** What the person can do at the present station is open. */
  picked: boolean;
  /**
   * Runs on a click on the station whose state is `now`.
   */
  onNow(): void;
  /**
   * Runs on a click on the landing pill while its kind is `notyet`; the other ends of the bar
   * don't use it.
   */
  onReopen(): void;
}

/** What gives way when the row is short of room, one after the other; the present step's name and the answers stay. */
const ROOM = ["words", "marks", "count", "tight"] as const;

/**
 * Fits the row by trial: it writes one value of `ROOM` after the other into `data-room` and stops
 * at the first with which nothing overflows. `said` isn't read inside. It is a dependency so that
 * other words measure the row again and a newly mounted end of the bar is watched too.
 */
function useRoom(row: RefObject<HTMLElement | null>, said: string) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words need another room
  useLayoutEffect(() => {
    const { current: box } = row;
    if (!box) return undefined;
    // Starts from the first value on each call, so a row that got wider gets its parts back. If it
    // overflows with "words" and "marks" but fits with "count", it stays at "count"; if nothing
    // fits, "tight" remains.
    const choose = () => {
      for (const room of ROOM) {
        // Has to be written before the widths are read: reading them makes the browser lay the row
        // out with the new value.
        box.dataset.room = room;
        if (box.scrollWidth <= box.clientWidth) return;
      }
    };
    // Runs inside the layout effect, before the browser paints, so the untrimmed row doesn't flash
    // up.
    choose();
    // Its parts, too: they grow once their font is there.
    return onResize(choose, box, ...box.children);
  }, [row, said]);
}

/** One row, to stand over the agent's chat. */
export function RunTrack({ track, agentId, agentName, landing, picked, onNow, onReopen }: RunTrackProps) {
  const { title, workflow, round, lane, stations } = track;
  const row = useRef<HTMLElement>(null);
  // One string of what can change a station's width. Strings compare by value, so a render with a
  // new but equal `stations` array doesn't start the measuring over.
  const words = stations.map(({ name, state, tries }) => `${name} ${state} ${tries}`).join("\n");
  // The end of the bar takes room as well, so its text and whether it offers "Ask again" belong to
  // the key.
  useRoom(row, `${words}\n${saidOf(track, landing)} ${track.again}`);
  return (
    <section ref={row} className="across run-bar" aria-label={`${title}: where ${agentName} is`}>
      <Figure agentId={agentId} scale={2} />
      <div className="stack words">
        <strong className="cut" title={title}>
          {title}
        </strong>
        <small className="cut">
          <span className="place" aria-hidden="true">
            {track.at + 1} of {stations.length} ·{" "}
          </span>
          {workflow}
          {round > 1 && ` · round ${round}`}
          {lane && (
            <span title={`Item ${lane.item}: ${lane.title}`}>
              {" · "}item {lane.item} · {lane.step.name}
            </span>
          )}
        </small>
      </div>
      <ol className="text-s text-quiet stations">
        {stations.map((station, at) => (
          <li key={station.id} className={isBehind(stations[at - 1]) ? "lit" : undefined}>
            <StationMark
              station={station}
              size={12}
              picked={picked && station.state === "now"}
              asks={!!track.waiting}
              onNow={onNow}
            />
          </li>
        ))}
      </ol>
      <BarEnd track={track} landing={landing} onReopen={onReopen} />
    </section>
  );
}

/**
 * Shows one of four ends, tried in this order: a landing that can be reopened, another landing, a
 * refusal with its button, the plain words. With no words there is no end at all, even if `again`
 * is set.
 */
function BarEnd({ track, landing, onReopen }: Pick<RunTrackProps, "track" | "landing" | "onReopen">) {
  const { again, waiting } = track;
  const said = saidOf(track, landing);
  // The key changes with the landing's text and with what would be asked again. The result is
  // spread on the wrapper, so it covers whichever end is shown.
  const guard = useReadFirst(`${landing?.text} ${again}`);
  // Has to stay below the hook: React needs the same hooks in each render.
  if (!said) return null;
  const end = () => {
    // Must be asked before the general `landing` case, which would otherwise take this one and
    // show it without its click.
    if (landing?.kind === "notyet")
      return (
        <button type="button" className="pill" title={landing.hint} onClick={onReopen}>
          <OutlineIcon name="flag" size={12} />
          <span className="cut">{said}</span>
        </button>
      );
    // The same look without an action; the hint stays reachable as a tooltip.
    if (landing)
      return (
        <span className="pill ask" title={landing.hint}>
          <OutlineIcon name="flag" size={12} />
          <span className="cut">{said}</span>
        </span>
      );
    // The pill has the fixed word "Refused", and the full text moves into its tooltip, which
    // leaves room for the button.
    if (again)
      return (
        <>
          <span className="pill bad" role="status" title={said}>
            Refused
          </span>
          <SmallButton
            // What comes of it shows in the bar.
            onClick={() => run(() => qm.workflows.askAgain(track.run, again))}
          >
            Ask again
          </SmallButton>
        </>
      );
    // `waiting` decides the colour before `trouble`, in the same order in which `saidOf` picks the
    // text, so both speak of the same thing.
    return (
      <span className={`pill ${waiting ? "ask" : track.trouble ? "bad" : ""}`} role="status" title={said}>
        <span className="cut">{said}</span>
      </span>
    );
  };
  return (
    <div className="across run-end" {...guard}>
      {end()}
    </div>
  );
}
