import { type ButtonHTMLAttributes, type MouseEvent, type ReactNode, useLayoutEffect, useRef } from "react";
import { Keys } from "./Controls";
import { focusedElement } from "./focus";
import { moveFocus } from "./Popup";
import type { Pick } from "./picks";
import { useEsc } from "./popups";

const BESIDE = ":is(.pick-row, .with-control)";

/** Tab reaches one row of a list and the boxes and buttons beside it: this row, else the opened one, else the first that opens. */
function giveTabStop(list: HTMLElement, row?: Element | null): void {
  const rows = [...list.querySelectorAll<HTMLButtonElement>(".list-row:enabled")];
  const stop = row ?? rows.find((each) => each.ariaCurrent) ?? rows[0];
  const beside = stop?.closest(BESIDE);
  for (const each of list.querySelectorAll<HTMLElement>(`.list-row, ${BESIDE} :is(input, button)`))
    each.tabIndex = each === stop || beside?.contains(each) ? 0 : -1;
}

interface ListProps {
  label: string;
  className?: string;
  /** `Row`s, with captions of the class "list-group" between them. */
  children: ReactNode;
}

/** Rows that the arrow keys, Home and End go through. */
export function List({ label, className = "", children }: ListProps) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const focused = focusedElement()?.closest(".list-row");
    giveTabStop(list.current!, list.current!.contains(focused ?? null) ? focused : undefined);
  });
  return (
    <div
      ref={list}
      className={`list fade-below ${className}`}
      role="group"
      aria-label={label}
      onKeyDown={(event) => moveFocus(event, ".list-row:enabled")}
      onFocus={(event) => event.target.matches(".list-row") && giveTabStop(event.currentTarget, event.target)}
    >
      {children}
    </div>
  );
}

interface ListGroupProps {
  title: string;
  about?: ReactNode;
  /** Under the pointer at `about`. */
  hint?: string;
  count: ReactNode;
  children: ReactNode;
}

/** Some rows of a list under a caption of their own. */
export const ListGroup = ({ title, about, hint, count, children }: ListGroupProps) => (
  <div role="group" aria-label={title}>
    <div className="list-group">
      <strong>{title}</strong>
      <span className="faint cut" title={hint}>
        {about}
      </span>
      <span className="faint num">{count}</span>
    </div>
    {children}
  </div>
);

interface RowProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, "name" | "about" | "children"> {
  name: ReactNode;
  /** One quiet line under the name. */
  about?: ReactNode;
  /** An icon or a mark before the name. */
  mark?: ReactNode;
  /** The columns that one compares. */
  end?: ReactNode;
  /** It is the opened one. */
  open?: boolean;
  pick?: Pick;
  onOpen(): void;
}

/** One line of a list. With a pick box, a click with Shift, Ctrl or Command picks. */
export function Row({ name, about, mark, end, open, pick, onOpen, ...rest }: RowProps) {
  const onClick = (event: MouseEvent) => {
    if (pick && (event.shiftKey || event.ctrlKey || event.metaKey)) pick.onPick(event.shiftKey);
    else onOpen();
  };
  const row = (
    <button type="button" className="list-row" aria-current={open || undefined} onClick={onClick} {...rest}>
      {mark}
      <span className="words">
        <strong className="cut">{name}</strong>
        {about && <small className="cut">{about}</small>}
      </span>
      {end}
    </button>
  );
  if (!pick) return row;
  return (
    <div className="pick-row">
      {row}
      <PickBox {...pick} />
    </div>
  );
}

export const PickBox = ({ name, picked, onPick }: Pick) => (
  <input
    type="checkbox"
    className="pick-box"
    aria-label={`Select ${name}`}
    checked={picked}
    onChange={(event) => onPick((event.nativeEvent as PointerEvent).shiftKey)}
  />
);

interface PickBarProps {
  label: string;
  count: number;
  onClear(): void;
  /** Buttons: what can be done with the picked ones. */
  children: ReactNode;
}

/** For the foot while anything is picked. Esc lets the picks go before it closes anything else. */
export function PickBar({ label, count, onClear, children }: PickBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  useEsc(bar, onClear, true);
  return (
    <div ref={bar} className="pick-bar" role="toolbar" aria-label={label}>
      <strong>{count} selected</strong>
      {children}
      <button type="button" className="btn small quiet clear" onClick={onClear}>
        Clear <Keys combo="Esc" />
      </button>
    </div>
  );
}
