/*
 * Shows how full the agent's context is as a ring on a button, and opens a menu with the details.
 * The context and each account limit go through the same row, which pairs a small ring with a
 * percentage; limits are first turned into a share and a reset time. Everything is drawn from the
 * props, and the one thing that acts on the agent is the Compact button.
 */
import type { ReactNode } from "react";
import { dollars, shortCount } from "../../../shared/amounts";
import type { AccountLimits, LimitReading } from "../../../shared/events";
import type { AgentActions, AgentInfo } from "../../state/agentInfo";
import { limitView, shareLeft } from "../../ui/allowance";
import { SmallButton } from "../../ui/Controls";
import { DropMenu } from "../../ui/Popup";

/** A share as a partly filled circle. */
function Ring({ pct, small }: { pct: number | null; small?: boolean }) {
  // An unknown share draws an empty ring. `pathLength` makes the circle 100 long, so the share
  // serves directly as the dash length: 130 is drawn as 100, and -5 as 0.
  const share = Math.min(100, Math.max(0, pct ?? 0));
  // This goes by the share used up: 60 is already warm, 79.9 still is, and 80 is hot.
  const tone = share >= 80 ? "hot" : share >= 60 ? "warm" : "";
  const size = small ? 12 : 16;
  return (
    <svg className={`ring ${tone}`} width={size} height={size} viewBox="0 0 16 16" aria-hidden="true">
      <circle cx="8" cy="8" r="6" pathLength="100" />
      <circle className="share" cx="8" cy="8" r="6" pathLength="100" strokeDasharray={`${share} 100`} />
    </svg>
  );
}

/**
 * The ring fills with what is used while the words tell what is left. Null gets a dash, because
 * its ring looks just like that of 0.
 */
function Row({ name, pct, note, children }: { name: string; pct: number | null; note?: string; children?: ReactNode }) {
  return (
    <div className="across usage-row">
      <Ring pct={pct} small />
      <span className="name">{name}</span>
      <span className="at-end nums left">{pct === null ? "–" : `${shareLeft(pct)}% left`}</span>
      {note && <span className="note">{note}</span>}
      {children}
    </div>
  );
}

function Limit({ name, reading }: { name: string; reading: LimitReading }) {
  // The clock is read during rendering, so the reset note moves on only when this renders again.
  const { pct, reset } = limitView(reading, Date.now());
  return <Row name={name} pct={pct} note={reset && `resets ${reset === "reset" ? "now" : reset}`} />;
}

interface UsageRingProps {
  info: AgentInfo;
  limits: AccountLimits;
  actions: AgentActions;
}

/**
 * Only an explicit false in `canCompact` or `liveLimits` hides the part that depends on it;
 * undefined counts as yes. Token counts, where present, take the place of the cost and its budget.
 */
export function UsageRing({ info, limits, actions }: UsageRingProps) {
  // The default keeps the word "undefined" out of the class name of the cost.
  const { contextPct, tokens, canSwitch, costUsd, budgetUsd, budgetAlert = "" } = info;
  return (
    <DropMenu
      label="Context and usage"
      hint={contextPct === null ? "Context and usage" : `Context ${Math.round(contextPct)}% used`}
      className="icon-btn"
      place="drop above end"
      button={<Ring pct={contextPct} />}
    >
      {(close) => (
        <div className="usage">
          <div className="menu-head">Usage</div>
          <Row name="Context" pct={contextPct}>
            {info.canCompact !== false && (
              <SmallButton
                title={
                  canSwitch ? "Summarise the conversation to free up context (/compact)" : "Available between turns"
                }
                disabled={!canSwitch || !info.started}
                onClick={() => {
                  close();
                  actions.compact();
                }}
              >
                Compact
              </SmallButton>
            )}
          </Row>
          {info.liveLimits !== false && (
            <>
              {limits.fiveHour && <Limit name="5-hour limit" reading={limits.fiveHour} />}
              {limits.sevenDay && <Limit name="Weekly limit" reading={limits.sevenDay} />}
            </>
          )}
          <p className="menu-note facts">
            {tokens ? (
              <span title="This program reports tokens, not a price">
                {shortCount(tokens.input)} read · {shortCount(tokens.output)} written
              </span>
            ) : (
              <span className={`cost ${budgetAlert}`}>
                {dollars(costUsd)}
                {budgetUsd !== undefined && ` / ${dollars(budgetUsd)}`}
              </span>
            )}
            <span>
              +{info.linesAdded} −{info.linesRemoved}
            </span>
            {info.fast && <span>fast</span>}
          </p>
        </div>
      )}
    </DropMenu>
  );
}
