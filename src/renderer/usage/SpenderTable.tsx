/*
 * Ranks spenders in a table by the measure that is counted, with a bar that compares each one to
 * the greatest. The columns for tokens and money both stay, whichever is counted; the other one is
 * merely faint. A long table starts folded, and that state is its own, so unfolding one leaves its
 * neighbours as they are.
 */
import { type CSSProperties, type ReactNode, useState } from "react";
import { AMOUNTS, type Measure } from "../../shared/usage/reports";
import { QuietButton } from "../ui/Controls";
import { type FigureName, figureWords } from "./figureWords";
import { mostFirst, ONE_HUE, type Row } from "./spenders";

/**
 * Rows shown while folded. The button appears from the seventh on: with 7 rows it says "Show all
 * 7", with 6 there is none.
 */
const FIRST = 6;

interface Column {
  head: string;
  figure: FigureName;
  /** It stands out while that is counted. */
  of?: Measure;
}

/**
 * The heads, the cells and the column count given to the stylesheet come from this list, so
 * another entry here appears in all three.
 */
const COLUMNS: Column[] = [
  { head: "Tokens", figure: "tokens", of: "tokens" },
  { head: "Spent", figure: "usd", of: "money" },
];

/** The tables stand beside each other as long as all their columns have room. */
export const SpenderTables = ({ children }: { children: ReactNode }) => (
  <div className="breakdowns" style={{ "--columns": COLUMNS.length } as CSSProperties}>
    {children}
  </div>
);

interface SpenderTableProps {
  title: string;
  rows: readonly Row[];
  measure: Measure;
  nameOf(row: Row): string;
  /** Its rows have the hues of the chart. */
  hued: boolean;
}

/** Who spent how much, most first. */
export function SpenderTable({ title, rows, measure, nameOf, hued }: SpenderTableProps) {
  const [all, setAll] = useState(false);
  const amount = AMOUNTS[measure];
  // Taken over all rows, also the folded ones, so unfolding changes no bar: 50 beside a greatest
  // of 200 fills 25%. With no rows this is minus infinity and with nothing spent it is 0; the
  // check below then leaves the bars out, before anything is divided by it.
  const most = Math.max(...rows.map(amount));
  return (
    <div>
      <table className="data">
        <thead>
          <tr>
            <th>{title}</th>
            <th className="share" aria-label="Share" />
            {COLUMNS.map(({ head }) => (
              <th key={head} className="num">
                {head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {mostFirst(rows, measure)
            .slice(0, all ? undefined : FIRST)
            .map((row) => {
              const name = nameOf(row);
              return (
                <tr key={row.key}>
                  <td className="who" title={name}>
                    {name}
                  </td>
                  <td className="share">
                    {most > 0 && (
                      <span className="share-bar">
                        <i style={{ width: `${(amount(row) / most) * 100}%`, background: hued ? row.hue : ONE_HUE }} />
                      </span>
                    )}
                  </td>
                  {COLUMNS.map(({ head, figure, of }) => (
                    <td key={head} className={`num ${of === measure ? "" : "faint"}`}>
                      {figureWords(figure, row)}
                    </td>
                  ))}
                </tr>
              );
            })}
        </tbody>
      </table>
      {rows.length > FIRST && (
        <QuietButton onClick={() => setAll(!all)}>{all ? "Show fewer" : `Show all ${rows.length}`}</QuietButton>
      )}
    </div>
  );
}
