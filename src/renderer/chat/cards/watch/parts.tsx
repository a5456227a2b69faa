import { type ReactNode, useState } from "react";
import { OutlineIcon } from "../../../ui/Icons";
import type { IconName } from "../../../ui/icons";
import "./watch.css";

interface CardProps {
  rowId: string;
  label: string;
  icon: IconName;
  name: string;
  chip: string;
  /** How it stands; `live` while something is still to come. */
  state: string;
  live: boolean;
  /** Something goes on right now. */
  pulses?: boolean;
  bad: boolean;
  title: string;
  children: ReactNode;
}

/** The card of something that goes on by itself. */
export function WatchCard({ rowId, label, icon, name, chip, state, live, pulses, bad, title, children }: CardProps) {
  return (
    <article className={`act-card watch ${bad ? "bad" : live ? "live" : "off"}`} aria-label={label} data-row={rowId}>
      <header>
        <OutlineIcon name={icon} size={14} />
        <b>{name}</b>
        {chip && <span className="tag">{chip}</span>}
        <span className="grow" />
        <span className={`act-fact watch-state ${pulses ? "pulses" : ""}`}>{state}</span>
      </header>
      <p className="watch-title">{title}</p>
      {children}
    </article>
  );
}

/** How much of its time is gone. */
export function TimeBar({ fill }: { fill: number }) {
  return (
    <span className="watch-bar" aria-hidden="true">
      <i style={{ width: `${fill * 100}%` }} />
    </span>
  );
}

/** A text that shows only its beginning until it is opened. */
export function Shortened({
  text,
  most,
  children,
}: {
  text: string;
  most: number;
  children(open: boolean): ReactNode;
}) {
  const [open, setOpen] = useState(false);
  return (
    <div className="shrinks baseline watch-text">
      {children(open)}
      {text.length > most && (
        <button type="button" className="firm note tc-more" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? "less" : "all"}
        </button>
      )}
    </div>
  );
}
