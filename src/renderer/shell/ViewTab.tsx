import { useState } from "react";
import { Keys } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import type { IconName } from "../ui/icons";

export interface ViewTabProps {
  icon: IconName;
  label: string;
  /** The accessible name, when it says more than the label. */
  name?: string;
  /** What the view is for. */
  about: string;
  /** The tab's place in the row, from 1. */
  number: number;
  selected: boolean;
  onClick(): void;
  badge?: number | string;
  /** Names a dot to draw on the tab. */
  dot?: string;
  /** Further keys that reach the view. */
  keys?: readonly string[];
  /** A path that a right click offers to show. */
  reveal?: string;
  /** The label is a name, of a file. */
  named?: boolean;
}

const CARD = 264;

/** Only there a place in the window holds whatever moves or cuts off the row. */
const inTopLayer = (card: HTMLElement | null) => card?.showPopover();

/** One tab of the side panel. Its card is placed against the window: the row scrolls sideways and would cut it off. */
export function ViewTab(props: ViewTabProps) {
  const { icon, label, name = label, about, number, selected, onClick, badge, dot, keys = [], reveal, named } = props;
  const [card, setCard] = useState<{ left: number; top: number }>();
  const combos = [...(number <= 9 ? [`Mod+Alt+${number}`] : []), ...keys];

  const show = (tab: HTMLElement) => {
    const { left, bottom } = tab.getBoundingClientRect();
    setCard({ left: Math.max(4, Math.min(left, innerWidth - CARD)), top: bottom + 6 });
  };
  const hide = () => setCard(undefined);

  return (
    <button
      type="button"
      role="tab"
      className={`tab ${named ? "named" : ""}`}
      aria-selected={selected}
      aria-label={name}
      tabIndex={selected ? 0 : -1}
      data-reveal={reveal}
      onClick={() => {
        hide();
        onClick();
      }}
      onPointerEnter={(event) => show(event.currentTarget)}
      onPointerLeave={hide}
      onFocus={(event) => event.currentTarget.matches(":focus-visible") && show(event.currentTarget)}
      onBlur={hide}
    >
      <OutlineIcon name={icon} />
      <span className="cut" aria-hidden="true">
        {label}
      </span>
      {badge ? <span className="count plain">{badge}</span> : null}
      {dot && <span className={`dot ${dot}`} />}
      {card && (
        <span className="tab-card" role="tooltip" popover="manual" ref={inTopLayer} style={card}>
          <strong>{label}</strong>
          <span>{about}</span>
          {combos.length > 0 && (
            <span className="keys">
              {combos.map((combo) => (
                <Keys key={combo} combo={combo} />
              ))}
            </span>
          )}
        </span>
      )}
    </button>
  );
}
