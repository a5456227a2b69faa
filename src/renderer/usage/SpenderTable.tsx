import { useState } from "react";
import { price, tokensUsed } from "./figureWords";
import { type Measure, ONE_HUE, type Row } from "./spenders";

const FIRST = 6;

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
  const sorted = rows.toSorted((a, b) => b[measure].total - a[measure].total);
  const most = sorted[0]?.[measure].total || 1;
  return (
    <div>
      <table className="data">
        <thead>
          <tr>
            <th>{title}</th>
            <th className="share" aria-label="Share" />
            <th className="num">Tokens</th>
            <th className="num">Spent</th>
          </tr>
        </thead>
        <tbody>
          {sorted.slice(0, all ? undefined : FIRST).map((row) => {
            const name = nameOf(row);
            return (
              <tr key={row.key}>
                <td className="who" title={name}>
                  {name}
                </td>
                <td className="share">
                  <span className="share-bar">
                    <i
                      style={{ width: `${(row[measure].total / most) * 100}%`, background: hued ? row.hue : ONE_HUE }}
                    />
                  </span>
                </td>
                <td className={`num ${measure === "tokens" ? "" : "faint"}`}>
                  {tokensUsed(row.tokens.total, row.money.total)}
                </td>
                <td className={`num ${measure === "money" ? "" : "faint"}`}>
                  {price(row.money.total, row.estimated, row.tokens.total)}
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
      {rows.length > FIRST && (
        <button type="button" className="btn small quiet" onClick={() => setAll(!all)}>
          {all ? "Show fewer" : `Show all ${rows.length}`}
        </button>
      )}
    </div>
  );
}
