import type { ReactNode } from "react";
import { IconButton } from "./Icons";
import "./notice-line.css";

interface NoticeLineProps {
  children: ReactNode;
  onDismiss(): void;
}

/** What a view says in a line under the bar across the top, until the person has read it. */
export function NoticeLine({ children, onDismiss }: NoticeLineProps) {
  return (
    <div className="notice-line" role="status">
      {children}
      <span className="grow" />
      <IconButton icon="cross" className="small" label="Dismiss" tip="Dismiss" onClick={onDismiss} />
    </div>
  );
}
