/*
 * Estimates what the library adds to an agent's context and shows it as a table for three lengths
 * of session. The figures come from fixed assumptions and the opening budget, not from measured
 * use, so the box reads no preferences.
 */
import { grouped } from "../../shared/amounts";
import { OPENING_BUDGET } from "../../shared/library/playbook";
import { counted } from "../../shared/words";

/**
 * A pointing is a message that points at a library item. The labels serve as row keys, so they
 * must differ.
 */
const SESSIONS = [
  { label: "A short task", pointings: 1 },
  { label: "A normal session", pointings: 4 },
  { label: "A long day", pointings: 15 },
];

/** What the library puts into an agent's context, on these assumptions. */
function libraryCost(openingMax = OPENING_BUDGET, perPointing = 60) {
  // The opening text counts once for a session and each pointing adds to it: with 60 tokens
  // apiece, 4 pointings add 240 to the opening budget and 15 add 900.
  const sessions = SESSIONS.map((session) => ({ ...session, tokens: openingMax + session.pointings * perPointing }));
  return { openingMax, perPointing, sessions };
}

/** What the library costs; it says the same whether it is on or off. */
export function LibraryCostBox() {
  // Called without arguments, so both defaults apply. They come back with the result so that the
  // caption names the same figures as the rows were counted with.
  const { openingMax, perPointing, sessions } = libraryCost();
  return (
    <>
      <table className="data" aria-label="What the library and playbook add, on these assumptions">
        <caption className="note">
          The opening text carries what your playbook tells every agent: up to <b>{openingMax} tokens</b> once per
          session. A message that points at an item adds about <b>{perPointing}</b>. On these assumptions:
        </caption>
        <tbody>
          {sessions.map(({ label, pointings, tokens }) => (
            <tr key={label}>
              <th scope="row">{label}</th>
              <td>{counted(pointings, "pointing")}</td>
              <td className="num">≈ {grouped(tokens)} tokens</td>
            </tr>
          ))}
        </tbody>
      </table>
      <p className="note">
        Off: agents are told nothing from the library, and its window and tab say so. Estimates: the real figure depends
        on your playbook and on how you work.
      </p>
    </>
  );
}
