import type { ReactNode } from "react";

interface FigureProps {
  name: string;
  value: string;
  /** "+12%" */
  change?: string;
  /** What the change is measured by. */
  against?: string;
  /** One quiet line. */
  children?: ReactNode;
}

/** A key figure. */
export const Figure = ({ name, value, change, against, children }: FigureProps) => (
  <div>
    <span className="caption">{name}</span>
    <strong>
      {value}
      {change && (
        <span className="change" title={against}>
          {change}
          <span className="sr"> {against}</span>
        </span>
      )}
    </strong>
    <small className="cut">{children}</small>
  </div>
);
