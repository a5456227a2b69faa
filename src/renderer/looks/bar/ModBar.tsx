/*
 * Shows a bar while a draft look waits for an answer: who changed what, where its widgets load
 * from, and buttons to compare, load data, keep or undo. The draft and its state come from the
 * shared looks state, and the answers go out as calls that change nothing here themselves.
 * Comparing is shared state too: holding one button sets it, and the bar's words and style follow
 * it. The bar's position comes from usePlace, which also supplies the handlers for dragging and
 * for the keys.
 */
import { useEffect, useLayoutEffect, useRef } from "react";
import { type ChatMod, isEmptyMod } from "../../../shared/looks/look";
import type { ChatModState } from "../../../shared/looks/state";
import { Walled } from "../../guard/Wall";
import { useReadFirst } from "../../prompts/useReadFirst";
import { setComparing, useChatModState, useComparing } from "../../state/looks";
import { Button, MainButton } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { qm } from "../../ui/qm";
import { run } from "../../ui/toasts";
import { usePlace } from "./usePlace";
import "./bar.css";

/**
 * An address that can't be parsed becomes "?" and still counts as a host, so the bar mentions it
 * and asks before loading. Several of them make a single "?".
 */
const hostOf = (url: string): string => (URL.canParse(url) ? new URL(url).hostname.toLowerCase() : "?");

/** Where a look's widgets load from, each once. */
const hostsOf = ({ widgets }: ChatMod): string[] => [
  ...new Set(widgets.flatMap(({ fetch }) => fetch.map(({ url }) => hostOf(url)))),
];

/**
 * Outside the component, so adding and removing listeners use the same function. Several events
 * may call it for one release; setting false again does no harm.
 */
const end = () => setComparing(false);

/** Shows the look in force for as long as it is held. */
function Compare() {
  const comparing = useComparing();
  // The hold can end where the button hears nothing, as when the window loses focus, so the window
  // is listened to as well. The cleanup ends comparing too: if the bar went away during a hold,
  // the current look would otherwise stay on screen with no button to let go of.
  useEffect(() => {
    const ends = ["blur", "pointerup", "pointercancel"];
    for (const name of ends) addEventListener(name, end);
    return () => {
      for (const name of ends) removeEventListener(name, end);
      end();
    };
  }, []);
  return (
    <button
      type="button"
      className="icon-btn"
      aria-label="Hold to compare with the current look"
      aria-pressed={comparing}
      title="Hold to see the current look; let go to see the new one"
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        // With the pointer captured, sliding off the button doesn't end the hold; the release
        // gives up the capture and ends it through onLostPointerCapture.
        event.currentTarget.setPointerCapture(event.pointerId);
        setComparing(true);
      }}
      onLostPointerCapture={end}
      onKeyDown={(event) => {
        if (event.key !== " " && event.key !== "Enter") return;
        // Keeps Space from scrolling and either key from clicking. A held key repeats, which only
        // sets true again.
        event.preventDefault();
        setComparing(true);
      }}
      onKeyUp={end}
      onBlur={end}
    >
      <OutlineIcon name="eye" />
    </button>
  );
}

/** A long list is counted until somebody is at the bar. */
function Hosts({ hosts }: { hosts: string[] }) {
  // One or two hosts are written out. From three on, both wordings are in the markup: a, b and c
  // give "a and 2 more" as well as "a, b, c".
  if (hosts.length < 3) return hosts.join(", ");
  const [first, ...more] = hosts;
  return (
    <>
      {first}
      <span className="counted"> and {more.length} more</span>
      <span className="more-sites">, {more.join(", ")}</span>
    </>
  );
}

function Words({ state, hosts }: { state: ChatModState; hosts: string[] }) {
  if (useComparing())
    return (
      <p className="words">
        Showing the <b>current</b> look. Let go to see the new one.
      </p>
    );
  // A draft put aside gets the line about being stuck in place of the one about its data.
  const { draftBy, draftWhy, draftData, aside } = state;
  return (
    <div className="words">
      <p className="bar-line">
        <b>{draftBy || "An agent"}</b> changed how the chat looks{draftWhy && `: ${draftWhy}`}
      </p>
      {aside.draft && <small className="bar-line">The window got stuck under this look, so it isn't shown.</small>}
      {hosts.length > 0 && !aside.draft && (
        <small className="bar-line">
          Loads data from <Hosts hosts={hosts} />
          {!draftData && " once you allow it."}
        </small>
      )}
    </div>
  );
}

function Bar({ state, draft }: { state: ChatModState; draft: ChatMod }) {
  const { draftId, draftData, versions, aside } = state;
  const bar = useRef<HTMLDivElement>(null);
  const { place, drag, onKeyDown } = usePlace(bar);
  // Done before the browser paints, so the page doesn't jump. A bar that was moved floats free and
  // needs no room, hence the attribute is there only without a place, and it goes when the bar
  // does.
  useLayoutEffect(() => {
    // A narrow window makes room for it.
    document.documentElement.toggleAttribute("data-look-bar", !place);
    return () => document.documentElement.removeAttribute("data-look-bar");
  }, [place]);
  // Another draft may take this one's place under the pointer.
  const readFirst = useReadFirst(draftId);
  const hosts = hostsOf(draft);
  // One above the highest number, not the count: versions 1, 2 and 5 give v6, and none gives v1.
  // It is only for the label; keeping sends the draft's id.
  const next = Math.max(0, ...versions.map(({ n }) => n)) + 1;
  // A draft put aside can only be shown again or undone here, so nobody keeps from this bar a look
  // that isn't on screen. "Load data" needs a host and no permission yet. Load, keep and undo name
  // the draft by its id.
  return (
    <div
      ref={bar}
      className="mod-bar"
      role="status"
      aria-label="A new look for the chat"
      title="Drag to move this bar; double-click to put it back"
      data-comparing={useComparing() || undefined}
      data-moved={place !== undefined || undefined}
      style={place && { left: place.x, top: place.y, right: "auto", margin: 0 }}
      {...drag}
    >
      <span
        className="grip-dots"
        role="button"
        tabIndex={0}
        aria-label="Move this bar (arrow keys move it; Home puts it back)"
        onKeyDown={onKeyDown}
      >
        ⠿
      </span>
      <Words state={state} hosts={hosts} />
      <div className="answers" {...readFirst}>
        {aside.draft && <Button onClick={() => run(() => qm.chatModShow("draft"))}>Show it again</Button>}
        {!aside.draft && hosts.length > 0 && !draftData && (
          <Button
            title={`Let this look load data from ${hosts.join(", ")} now, before you keep it`}
            onClick={() => run(() => qm.chatModLoadData(draftId))}
          >
            Load data
          </Button>
        )}
        {!aside.draft && (
          <>
            <Compare />
            <MainButton
              title="Saved as a new version you can switch back to in Settings, Looks"
              onClick={() => run(() => qm.chatModKeep(draftId))}
            >
              {isEmptyMod(draft) ? "Keep" : `Keep as v${next}`}
            </MainButton>
          </>
        )}
        <Button onClick={() => run(() => qm.chatModUndo(draftId))}>Undo</Button>
      </div>
    </div>
  );
}

/** Says who changed the window's look while that is a draft, and takes the person's answer. */
export function ModBar() {
  const state = useChatModState();
  const { draft } = state;
  return (
    draft && (
      <Walled top="free">
        <Bar state={state} draft={draft} />
      </Walled>
    )
  );
}
