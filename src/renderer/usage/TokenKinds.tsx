/*
 * Shows how many tokens of each kind went to each model, with a row of totals and a bar of their
 * shares. The figures for all logins come in as a prop; those of a single login are asked for here
 * when it is picked. Both have the same shape, so the table and the bar draw whichever one
 * `answer` holds.
 */
import { useState } from "react";
import { allTokens, type Spender, type TokenMix, type Tokens } from "../../shared/usage/reports";
import { usePrefs } from "../state/preferences";
import { useProviders } from "../state/providers";
import { Select } from "../ui/Controls";
import { qm } from "../ui/qm";
import { percentOf, spenderName, tokenCount } from "./figureWords";
import { HUES } from "./spenders";
import { useAnswer } from "./useAnswer";

/**
 * The order counts: the heads and the bar take their hue by position from HUES, and the cells of
 * each row follow the same order.
 */
const KINDS: [keyof Tokens, string][] = [
  ["cacheRead", "Read from the cache"],
  ["cacheWrite", "Kept in the cache"],
  ["input", "Read anew"],
  ["output", "Written"],
];

interface TokenKindsProps {
  days: number;
  /** Of all logins. */
  all: TokenMix;
  /**
   * The choices of the account picker, which appears from two logins on.
   */
  logins: readonly Spender[];
}

/** Tokens of four kinds, which cost very differently. */
export function TokenKinds({ days, all, logins }: TokenKindsProps) {
  const prefs = usePrefs();
  const providers = useProviders();
  // Holds the key of the picked login, or the value of the choice for all accounts.
  const [login, setLogin] = useState("");
  // Nothing is asked of qm while all accounts are chosen. The string names both things the
  // question depends on, the days and the login.
  const { answer: own } = useAnswer(async () => (login ? qm.tokenMix(days, login) : undefined), `${days} ${login}`);
  // While a login has no answer of its own yet, or none came, the figures of all logins show. The
  // test of `login` comes first, so going back to all accounts ignores whatever `own` still holds.
  const answer = (login && own) || all;
  // Both the percentages and the bar are measured against this. When it is 0 the bar divides by 1
  // instead, which gives widths of 0% rather than NaN.
  const sum = allTokens(answer.total);
  return (
    <section className="token-kinds">
      <div className="across chart-head">
        <h3>What the tokens were</h3>
        {logins.length > 1 && (
          <Select
            label="Account"
            value={login}
            choices={[
              { value: "", label: "all accounts" },
              ...logins.map((one) => ({ value: one.key, label: spenderName("account", one, { prefs, providers }) })),
            ]}
            onChange={setLogin}
          />
        )}
      </div>
      <table className="data">
        <thead>
          <tr>
            <th>Model</th>
            {KINDS.map(([kind, words], n) => (
              <th key={kind} className="num">
                <i className="kind" style={{ background: HUES[n] }} />
                {words}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {answer.models.map((model) => (
            <tr key={model.key}>
              <td className="who">{spenderName("model", model, {})}</td>
              {KINDS.map(([kind]) => (
                <td key={kind} className="num">
                  {tokenCount(model.tokens[kind])}
                </td>
              ))}
            </tr>
          ))}
          <tr>
            <td>All</td>
            {KINDS.map(([kind]) => (
              <td key={kind} className="num">
                <span className="faint">{percentOf(answer.total[kind], sum)} ·</span> {tokenCount(answer.total[kind])}
              </td>
            ))}
          </tr>
        </tbody>
      </table>
      <span className="share-bar" aria-hidden="true">
        {KINDS.map(([kind], n) => (
          <i key={kind} style={{ width: `${(answer.total[kind] / (sum || 1)) * 100}%`, background: HUES[n] }} />
        ))}
      </span>
    </section>
  );
}
