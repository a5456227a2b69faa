import { type ReactNode, useEffect, useRef } from "react";
import { focusedElement } from "./focus";
import { IconButton, OutlineIcon } from "./Icons";
import type { IconName } from "./icons";
import { takeOver } from "./keyboard";
import { DialogHead, Modal } from "./Modal";
import { useEsc } from "./popups";

interface RoomProps {
  title: string;
  /** One line on what the window is for. */
  lead?: ReactNode;
  /** For one column of settings or one form. */
  slim?: boolean;
  className?: string;
  /** What it stands in: another kind of dialog. */
  Frame?: typeof Modal;
  /** Tabs or filters, and in an element with the class "end" search and actions. */
  bar?: ReactNode;
  /** The name of the cross. */
  closeLabel?: string;
  onClose(): void;
  /** Two or three of "room-side", "room-main" and `Detail`; or `Empty`. */
  children: ReactNode;
  /** A line of the class "note", buttons, or while anything is picked a `PickBar`. */
  foot?: ReactNode;
}

/** The window begins on its list, or on how the first thing comes into it, as soon as that is there. Whoever has gone on to something else by then stays there. */
function Body({ children }: { children: ReactNode }) {
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const dialog = body.current!.closest("dialog");
    const watch = new MutationObserver(look);
    function look() {
      const begins = focusedElement() === dialog;
      const row =
        body.current?.querySelector<HTMLElement>(
          '.list-row:is([aria-current="true"], [aria-pressed="true"]):enabled',
        ) ?? body.current?.querySelector<HTMLElement>(".list-row:enabled, .list-tile, .empty button");
      if (begins) takeOver(row, { preventScroll: true });
      if (!begins || row) watch.disconnect();
    }
    watch.observe(body.current!, { childList: true, subtree: true });
    look();
    return () => watch.disconnect();
  }, []);
  return (
    <div ref={body} className="tall holds room-body">
      {children}
    </div>
  );
}

/** The frame of a large window. */
export function Room(props: RoomProps) {
  const { title, lead, slim, className = "", Frame = Modal, bar, closeLabel, onClose, children, foot } = props;
  return (
    <Frame label={title} className={`stack room ${slim ? "slim" : ""} ${className}`} onClose={onClose}>
      <DialogHead title={title} closeLabel={closeLabel} onClose={onClose}>
        {lead && <p className="lead cut">{lead}</p>}
      </DialogHead>
      {bar && <div className="across ruled room-bar">{bar}</div>}
      <Body>{children}</Body>
      {foot && <footer className="room-foot">{foot}</footer>}
    </Frame>
  );
}

interface DetailProps {
  label: string;
  /** Small words over the title: where the thing belongs. */
  line?: ReactNode;
  /** Plain words become the heading. */
  title: ReactNode;
  tabs?: ReactNode;
  closeLabel?: string;
  onClose(): void;
  children: ReactNode;
  foot?: ReactNode;
}

/** The one opened thing, beside the list that it was opened from. Esc closes it before the window. */
export function Detail({ label, line, title, tabs, closeLabel = "Close", onClose, children, foot }: DetailProps) {
  const panel = useRef<HTMLElement>(null);
  useEsc(panel, onClose);
  return (
    <aside ref={panel} className="stack room-detail" aria-label={label}>
      <header>
        <div className="across note line">
          <span className="grow cut">{line}</span>
          <IconButton icon="cross" className="small" label={closeLabel} tip="Esc" onClick={onClose} />
        </div>
        {typeof title === "string" ? <h3>{title}</h3> : title}
      </header>
      {tabs}
      <div className="stack scrolls detail-body fade-below">{children}</div>
      {foot && <footer className="room-foot">{foot}</footer>}
    </aside>
  );
}

interface EmptyProps {
  icon: IconName;
  /** What is missing. */
  title: string;
  /** How the first one comes. */
  children: ReactNode;
  /** A button, if the person can make one. */
  action?: ReactNode;
}

/** A window or a region of it with nothing there yet. */
export function Empty({ icon, title, children, action }: EmptyProps) {
  return (
    <div className="empty">
      <OutlineIcon name={icon} size={32} />
      <strong className="text-plain">{title}</strong>
      <p>{children}</p>
      {action}
    </div>
  );
}
