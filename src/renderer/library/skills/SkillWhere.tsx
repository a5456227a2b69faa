/*
 * Draws one switch for each place a skill can be linked into, with a cable running to it from the
 * library's copy. The places are first turned into plain socket records, the records become
 * buttons, and the buttons are then measured to learn where the cables end. Cables and sockets are
 * matched by index alone, so both have to keep the same order. A click only calls back; a switch
 * moves when new `places` come in.
 */
import { useLayoutEffect, useRef, useState } from "react";
import type { SkillPlaces, TargetId } from "../../../shared/library/skills";
import { PixelIcon } from "../../pixel/PixelIcon";
import { PathText } from "../../ui/PathText";
import { onResize } from "../../ui/together";
import { CLAUDES_OWN } from "../usage/libraryUsage";
import { shortPath } from "./skillGroups";
import "./where.css";

/** In use there; not, but it could be; something else has its name there; the program isn't here. */
type Plug = "on" | "off" | "copy" | "none";

interface Socket {
  key: string;
  plug: Plug;
  label: string;
  about: string;
  /** The folder, where `about` tells something else. */
  folder: string;
  /**
   * The switch's accessible name, worded as a statement that is true when the switch is on.
   */
  name: string;
  word: string;
  /** What a click does. */
  hint?: string;
  /**
   * Gets true when the socket was off and false when it was on. A socket without it is drawn but
   * disabled.
   */
  onSwitch?(on: boolean): void;
}

interface SkillWhereProps {
  id: string;
  colour: string;
  /** Where the library's one copy really lies. */
  dir: string;
  places: SkillPlaces;
  onClaude(on: boolean): void;
  onLink(target: TargetId, on: boolean): void;
  /** A change is being made. */
  busy: boolean;
}

/**
 * The socket for Claude in the app has its own words, "on" and "off", as nothing there depends on
 * a target's state.
 */
const WORDS: Record<Plug, string> = { on: "linked", off: "plug in", copy: "a copy", none: "not here" };

function socketsOf({ id, places, onClaude, onLink }: SkillWhereProps): Socket[] {
  // A skill that isn't listed gets no states, so each target is then judged by `present` alone.
  const states = places.skills.find((skill) => skill.id === id)?.states ?? {};
  const off = places.claudeOff.includes(id);
  const own = places.claudeOwn.includes(id);
  // The copy is asked about first, so it is the one told of even when the skill is in `claudeOwn`
  // as well.
  const about =
    states.claude === "copy"
      ? "uses the copy in Claude's own skills folder instead"
      : own
        ? CLAUDES_OWN
        : "every account, automatic at each start";
  // Comes from the two lists of ids: `claudeOff` sets the plug, and `claudeOwn` decides whether it
  // can be switched. Hint and `onSwitch` are added together or not at all, so a skill in
  // `claudeOwn` has a disabled switch with no promise of what a click does.
  const app: Socket = {
    key: "claude-app",
    plug: off ? "off" : "on",
    label: "Claude in the app",
    about,
    folder: about,
    name: "On for every Claude account in the app",
    word: off ? "off" : "on",
    ...(!own && { hint: off ? "Link it into Claude in the app" : "Turn it off for Claude", onSwitch: onClaude }),
  };
  const others = places.targets.map(({ id: target, label, dir, present }): Socket => {
    const state = states[target];
    // What lies in the folder counts before `present`: a link into a program that isn't installed
    // still reads "on" and can be taken out. With neither copy nor link, `present` true gives
    // "off" and false gives "none".
    const plug: Plug = state === "copy" ? "copy" : state === "linked" ? "on" : present ? "off" : "none";
    const socket = { key: target, plug, label, folder: dir, name: `Linked into ${label}`, word: WORDS[plug] };
    // This case and the copy below return without `onSwitch`, which disables the button, so no
    // link is asked for where the program is absent or something else has the name.
    if (plug === "none") return { ...socket, about: "not installed on this computer" };
    if (plug === "copy") {
      const claudes = "its own copy is there; Claude uses that one";
      return { ...socket, about: target === "claude" ? claudes : "a copy of its own is there, left as it is" };
    }
    const hint = plug === "on" ? `Take the link out of ${label}` : `Link it into ${label}`;
    return { ...socket, about: dir, hint, onSwitch: (on) => onLink(target, on) };
  });
  // The order here is also the order of the buttons, and so of the measured cable ends.
  return [app, ...others];
}

/** A patch panel: from the library's one copy a cable goes to each place that uses it. */
export function SkillWhere(props: SkillWhereProps) {
  const { colour, dir, busy } = props;
  const sockets = socketsOf(props);
  const panel = useRef<HTMLDivElement>(null);
  // Undefined until the first measuring, when the svg has a height of 1 and no paths. A changed
  // plug needs no new measuring, because the cable takes its look from the class.
  const cables = useCables(panel, sockets.length);
  return (
    <div className="patch">
      <div className="patch-panel" ref={panel}>
        <div className="box across patch-copy">
          <span style={{ color: colour }}>
            <PixelIcon name="book" scale={3} />
          </span>
          <strong>Library copy</strong>
          <small className="breaks to-fit" title={dir}>
            <PathText path={shortPath(dir)} />
          </small>
        </div>
        <svg
          className="patch-cables"
          viewBox={`0 0 80 ${cables?.height ?? 1}`}
          preserveAspectRatio="none"
          aria-hidden="true"
        >
          {cables?.ends.map((end, at) => (
            <path
              key={sockets[at]?.key}
              className={sockets[at]?.plug}
              d={`M0 ${cables.copy}C40 ${cables.copy} 40 ${end} 80 ${end}`}
            />
          ))}
        </svg>
        <div className="shrinks stack patch-sockets">
          {sockets.map(({ key, plug, label, about, folder, name, word, hint, onSwitch }) => (
            <button
              key={key}
              type="button"
              role="switch"
              className={`across socket ${plug}`}
              aria-label={name}
              aria-checked={plug === "on"}
              title={hint}
              disabled={busy || !onSwitch}
              onClick={() => onSwitch?.(plug === "off")}
            >
              <i className="jack" />
              <span className="grow stack words">
                <strong className="medium">{label}</strong>
                <small className="cut" title={folder}>
                  {about}
                </small>
              </span>
              <span className="text-quiet firm text-s state">{word}</span>
            </button>
          ))}
        </div>
      </div>
      <p className="note">
        One copy, edited once, shows everywhere. Agents already running keep what they started with until they restart.
      </p>
    </div>
  );
}

interface Cables {
  /**
   * In pixels, and used as the height of the viewBox, so one unit down is one pixel while the 80
   * units across stretch to the width of the strip.
   */
  height: number;
  /** Where they begin, and where each ends. */
  copy: number;
  /**
   * One for each socket, in document order.
   */
  ends: number[];
}

/** Measures the panel once it is laid out, and again when its size or the number of its sockets changes. */
function useCables(panel: React.RefObject<HTMLElement | null>, sockets: number): Cables | undefined {
  const [cables, setCables] = useState<Cables>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another socket moves the others
  useLayoutEffect(() => {
    const measure = () => {
      // The panel's ref is already set here, since React attaches refs before it runs layout
      // effects.
      const find = (part: string) =>
        [...panel.current!.querySelectorAll(part)].map((one) => one.getBoundingClientRect());
      // The svg is rendered even while there are no cables, so the first measuring finds it.
      const [strip] = find(".patch-cables");
      // Measures from the top of the svg, so scrolling doesn't change the result. A socket at 140
      // that is 40 high, with the svg at 100, gives 140 + 20 - 100 = 60.
      const middle = ({ top, height }: DOMRect) => Math.round(top + height / 2 - strip!.top);
      const [copy] = find(".patch-copy");
      setCables({ height: strip!.height, copy: middle(copy!), ends: find(".socket").map(middle) });
    };
    // State set in a layout effect is rendered before the browser paints, so the panel isn't seen
    // without its cables first.
    measure();
    // What onResize returns becomes the effect's cleanup, run before the next set-up and when the
    // panel goes.
    return onResize(measure, panel.current!);
  }, [panel, sockets]);
  return cables;
}
