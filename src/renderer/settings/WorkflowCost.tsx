/*
 * Shows what each level of care adds to a task, one table row per entry of `DIALS`, and on request
 * the control that picks the level. The figures come from `workflowCost`: its `context` fills one
 * column, while `calls` and `parts` feed the other through `Calls`. Nothing is kept here: the
 * level comes in as `dial`, goes back through `onDial` and marks its own row.
 */
import { formatCallCost, grouped } from "../../shared/amounts";
import { type CareDial, DIALS } from "../../shared/workflows/prefs";
import { dialDoes, dialName, dialSummary, workflowCost } from "../state/runs/cost";
import { Segments } from "../ui/Controls";

const tokens = (n: number) => `≈ ${grouped(n)} tokens`;

function Calls({ dial }: { dial: CareDial }) {
  const { calls, parts } = workflowCost(dial);
  if (calls === 0) return "none";
  // Found by its label, so renaming that part would drop the price from the cell without an error.
  // The check below is against undefined, so a price of 0 is still shown.
  const audit = parts.find(({ label }) => label === "Merge audit")?.dollars;
  return `${tokens(calls)}${audit === undefined ? "" : ` · ${formatCallCost(audit)} an audit`}`;
}

/**
 * Names the parts of "max" whichever level is chosen, because the note stands under the whole
 * table.
 */
const assumed = () =>
  workflowCost("max")
    .parts.map(({ label, tokens }) => `${label.toLowerCase()} ≈ ${grouped(tokens)}`)
    .join(", ");

/** What each level of care adds to a task; with `onDial` it is chosen here. */
export function WorkflowCost({ dial, onDial }: { dial: CareDial; onDial?(dial: CareDial): void }) {
  // Without `onDial` the table stands alone and the level can only be read.
  return (
    <>
      {onDial && (
        <>
          <Segments
            label="How much care a workflow takes"
            value={dial}
            choices={DIALS.map((value) => ({ value, label: dialName(value) }))}
            onChange={onDial}
          />
          <p className="note">{dialDoes(dial)}</p>
        </>
      )}
      <table className="data" aria-label="What workflows add per task">
        <caption className="note">
          For one task of about five steps. Estimates, except the audit and the intent check, whose size and price on
          haiku were measured.
        </caption>
        <thead>
          <tr>
            <th scope="col">Level</th>
            <th scope="col">Adds</th>
            <th scope="col" className="num">
              In the agent's context
            </th>
            <th scope="col" className="num">
              Separate model calls
            </th>
          </tr>
        </thead>
        <tbody>
          {DIALS.map((each) => (
            <tr key={each} aria-current={each === dial}>
              <th scope="row">{dialName(each)}</th>
              <td>{dialSummary(each)}</td>
              <td className="num">{tokens(workflowCost(each).context)}</td>
              <td className="num">
                <Calls dial={each} />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <p className="note">
        Assumes {assumed()} tokens. The audit and the intent check run as their own calls under the agent's account, so
        they cost usage but add nothing to its context.
      </p>
    </>
  );
}
