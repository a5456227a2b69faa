import type { ReactNode } from "react";
import { IconButton } from "./Icons";
import "./notice-line.css";

interface NoticeLineProps {
  children: ReactNode;
  /** Something goes wrong as long as it stands there. */
  trouble?: boolean;
  onDismiss(): void;
}

/** What a view says in a line under the bar across the top, until the person has read it. */
export function NoticeLine({ children, trouble, onDismiss }: NoticeLineProps) {
  return (
    <div className={trouble ? "notice-line trouble" : "notice-line"} role={trouble ? "alert" : "status"}>
      {children}
      <span className="grow" />
      <IconButton icon="cross" className="small" label="Dismiss" onClick={onDismiss} />
    </div>
  );
}
