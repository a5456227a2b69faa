/*
 * Draws what is left of the allowances, gathered by login. The pool is a flat list of windows;
 * LimitBoard finds the different pairs of program and account in it and makes a section for each.
 * Within a section, a Strip turns one window into the share left, the time of its reset and a row
 * of lights.
 */
import { accountColor, accountName } from "../../shared/accounts";
import { type LimitWindow, usedPct } from "../../shared/limitWindows";
import { useLimits } from "../state/limits";
import { useSetting } from "../state/preferences";
import { useProviders } from "../state/providers";
import { limitView, shareLeft } from "../ui/allowance";
import { Lights } from "../ui/Lights";
import { programColor } from "../ui/Swatch";
import "./limits.css";

/** "Claude Code (Opus)" counts for one model alone. */
const modelOf = ({ group }: LimitWindow) => group.match(/\(([^)]+)\)$/)?.[1];

function Strip({ window }: { window: LimitWindow }) {
  // One moment for both calculations, so that a window about to reset isn't counted as used by one
  // and as over by the other.
  const now = Date.now();
  const pct = usedPct(window, now);
  // The time comes as ready words, or as "reset" when it is past; then the strip says "full again"
  // instead of a time to wait.
  const { level, reset } = limitView({ pct, resetsAt: Date.parse(window.resetsAt) }, now);
  const left = shareLeft(pct);
  const model = modelOf(window);
  return (
    <div className="limit-strip">
      <span className="cut">
        {window.kind === "five_hour" ? "Five hours" : "Week"}
        {model && <span className="faint"> · {model}</span>}
      </span>
      <span className="num">
        <b>{left}% left</b> <span className="faint">{reset === "reset" ? "full again" : `resets in ${reset}`}</span>
      </span>
      <Lights left={left} level={level} count={20} />
    </div>
  );
}

/** Every login with its allowances, each as a strip of lights. */
export function LimitBoard() {
  const pool = useLimits(({ windows }) => windows);
  const accounts = useSetting("accounts");
  const ownNames = useSetting("ownNames");
  const providers = useProviders() ?? [];
  // Pairs are compared as text because a Set tells two arrays apart even with the same content.
  // Two windows of one login thus give one key, and the logins stand in the order in which they
  // first appear. JSON keeps both parts apart whatever characters they have.
  const logins = [...new Set(pool.map(({ provider, account = "" }) => JSON.stringify([provider, account])))];
  return (
    <div className="limit-board">
      {logins.map((key) => {
        const [provider, account] = JSON.parse(key) as [string, string];
        // A missing account has to become the same empty text as in the keys, or the windows of
        // such a login would match no section.
        const own = pool.filter((one) => one.provider === provider && (one.account ?? "") === account);
        // True as soon as the settings hold one account of this program. Then the swatch has the
        // account's colour, otherwise the program's.
        const several = accounts.some((one) => one.provider === provider);
        return (
          <section key={key} className="limit-login">
            <h4 className="across">
              <i
                className="swatch"
                style={{ background: several ? accountColor(accounts, account) : programColor(provider) }}
              />
              <span>{providers.find(({ id }) => id === provider)?.label ?? provider}</span>
              <span className="faint cut"> · {accountName(accounts, account, provider, ownNames)}</span>
            </h4>
            {own.map((window) => (
              <Strip key={`${window.group} ${window.kind}`} window={window} />
            ))}
          </section>
        );
      })}
    </div>
  );
}
