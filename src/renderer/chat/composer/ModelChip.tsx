/*
 * Draws a chip with the agent's model and effort, and a menu to switch either. A pick closes the
 * menu and hands actions.switchTo the change together with a callback; calling that callback
 * starts a wait, during which the chip shows a spinner. The wait ends when the model or effort
 * changes, when the agent has been busy and is free again, or by a timer. The model list is worked
 * out by modelsOf, which the clone page of the More menu shares.
 */
import { useEffect, useRef, useState } from "react";
import { ALL_EFFORTS, type Effort } from "../../../shared/agents";
import { effortsFor, modelOf, USUAL_MODELS } from "../../../shared/models";
import type { ModelEntry } from "../../../shared/providers";
import { PixelIcon } from "../../pixel/PixelIcon";
import type { AgentActions, AgentInfo } from "../../state/agentInfo";
import { MenuItem } from "../../ui/Controls";
import { DropMenu } from "../../ui/Popup";
import "./menus.css";

/**
 * Only a missing list falls back to the usual models; an empty one stays empty.
 */
export const modelsOf = ({ models }: AgentInfo): readonly ModelEntry[] => models ?? USUAL_MODELS;

/**
 * How long a wait may last if the agent never turns busy.
 */
const SOON_MS = 2_500;
/**
 * The longest a wait may last, whatever the agent does.
 */
const LATE_MS = 30_000;

/** From a choice until the agent's program runs with it, or turns out not to. */
function usePending({ model, effort, canSwitch }: AgentInfo): [boolean, () => void] {
  const [pending, setPending] = useState(false);
  // Whether the agent was seen busy during this wait. It is a ref because the timer below must
  // read its value at the time it fires.
  const wasBusy = useRef(false);
  // Follows canSwitch on each render, for the same reason: the timer would otherwise see the value
  // from when the wait began.
  const free = useRef(canSwitch);
  free.current = canSwitch;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another name on the chip ends the wait
  useEffect(() => setPending(false), [model, effort]);
  // The menu allows a pick only while canSwitch is true, so true alone doesn't mean the switch is
  // over. The wait ends on the way back: true, then false, which is remembered, then true again.
  useEffect(() => {
    if (!pending) return;
    if (!canSwitch) wasBusy.current = true;
    else if (wasBusy.current) setPending(false);
  }, [pending, canSwitch]);
  useEffect(() => {
    if (!pending) return;
    // Covers a switch that never makes the agent busy, where the effect above has no return to
    // notice. If the agent was busy or isn't free at this moment, the timer does nothing and the
    // wait goes on.
    const soon = setTimeout(() => !wasBusy.current && free.current && setPending(false), SOON_MS);
    const late = setTimeout(() => setPending(false), LATE_MS);
    return () => {
      clearTimeout(soon);
      clearTimeout(late);
    };
  }, [pending]);

  return [
    pending,
    () => {
      // Forgets the busy spell of an earlier wait, which would otherwise end this one at once.
      wasBusy.current = false;
      setPending(true);
    },
  ];
}

export function ModelChip({ info, actions }: { info: AgentInfo; actions: Pick<AgentActions, "switchTo"> }) {
  const { model, effort, canSwitch } = info;
  const [pending, wait] = usePending(info);
  const models = modelsOf(info);
  // One set of arguments for both calls, so the model found and the efforts offered rest on the
  // same facts.
  const known = [models, undefined, model ?? undefined, effort ?? undefined] as const;
  const running = modelOf(...known);
  const offered = effortsFor(...known);
  const shown = model?.toLowerCase();
  // A model that modelOf finds is matched by identity. Otherwise the name decides: "acme-large-2"
  // would match an entry whose value is "large". An empty value would match any name, but the menu
  // leaves such entries out.
  const isCurrent = (one: ModelEntry) =>
    running ? one === running : shown !== undefined && (shown.includes(one.value) || shown === one.label.toLowerCase());
  // The wait is handed over, not started here, so the spinner appears only once switchTo calls it.
  const choose = (close: () => void, change: { model: string } | { effort: Effort }) => {
    close();
    actions.switchTo(change, wait);
  };

  return (
    <DropMenu
      label="Model and effort"
      hint={`${model ?? "Model"}${effort ? ` · effort ${effort}` : ""}`}
      className="chip-btn model"
      place="drop above"
      busy={pending}
      button={
        pending ? (
          <>
            <span className="spinner small" /> Restarting…
          </>
        ) : (
          <>
            <span className="cut">
              {model ?? "model ?"}
              {effort && <span className="faint effort"> · {effort}</span>}
            </span>
            <PixelIcon name="chevron" scale={1} />
          </>
        )
      }
    >
      {(close) => (
        <>
          <div className="menu-head">Model</div>
          {models
            .filter(({ value }) => value)
            .map((one) => (
              <MenuItem
                key={one.value}
                role="menuitemradio"
                aria-checked={isCurrent(one)}
                disabled={!canSwitch}
                onClick={() => choose(close, { model: one.value })}
              >
                <span className="mark">{isCurrent(one) && "▪"}</span>
                {one.label}
              </MenuItem>
            ))}
          {offered.length > 0 && (
            <>
              <div className="menu-head">Effort</div>
              <div className="efforts">
                {ALL_EFFORTS.filter((level) => offered.includes(level)).map((level) => (
                  <button
                    className="text-s text-muted lifts sinks"
                    key={level}
                    type="button"
                    role="menuitemradio"
                    aria-checked={level === effort}
                    disabled={!canSwitch}
                    onClick={() => choose(close, { effort: level })}
                  >
                    {level === "medium" ? "med" : level}
                  </button>
                ))}
              </div>
            </>
          )}
          {!canSwitch && <p className="menu-note">Available between turns.</p>}
        </>
      )}
    </DropMenu>
  );
}
