import { useState } from "react";
import { shortCount } from "../../shared/amounts";
import type { TabFace } from "../state/views";
import { Keys } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import type { IconName } from "../ui/icons";

interface ViewTabProps extends TabFace {
  icon: IconName;
  selected: boolean;
  onClick(): void;
}

const CARD = 264;

/** Only there a place in the window holds whatever moves or cuts off the row. */
const inTopLayer = (card: HTMLElement | null) => card?.showPopover();

/** The tab's place in its row, from 1: the digit that leads to it. */
function numberOf(tab: HTMLElement): number {
  return [...tab.parentElement!.children].indexOf(tab) + 1;
}

/** One tab of the side panel. Its card is placed against the window: the row scrolls sideways and would cut it off. */
export function ViewTab(props: ViewTabProps) {
  const { icon, label, short = label, about, selected, onClick, badge, dot, keys = [], reveal, named } = props;
  const [card, setCard] = useState<{ left: number; top: number; number: number }>();
  const combos = card ? [...(card.number <= 9 ? [`Mod+Alt+${card.number}`] : []), ...keys] : [];

  const show = (tab: HTMLElement) => {
    const { left, bottom } = tab.getBoundingClientRect();
    setCard({ left: Math.max(4, Math.min(left, innerWidth - CARD)), top: bottom + 6, number: numberOf(tab) });
  };
  const hide = () => setCard(undefined);

  return (
    <button
      type="button"
      role="tab"
      className={`tab ${named ? "named" : ""}`}
      aria-selected={selected}
      aria-label={[label, badge, dot && "●"].filter(Boolean).join(" ")}
      tabIndex={selected ? 0 : -1}
      data-reveal={reveal}
      onClick={() => {
        hide();
        onClick();
      }}
      onPointerEnter={(event) => show(event.currentTarget)}
      onPointerLeave={hide}
      // The shown tab's own view would lie under it.
      onFocus={({ currentTarget }) => !selected && currentTarget.matches(":focus-visible") && show(currentTarget)}
      onBlur={hide}
    >
      <OutlineIcon name={icon} />
      <span className="cut" aria-hidden="true">
        {short}
      </span>
      {badge ? <span className="count plain">{typeof badge === "number" ? shortCount(badge) : badge}</span> : null}
      {dot && <span className={`dot ${dot}`} />}
      {card && (
        <span
          className="stack tab-card"
          role="tooltip"
          popover="manual"
          ref={inTopLayer}
          style={{ left: card.left, top: card.top }}
        >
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
