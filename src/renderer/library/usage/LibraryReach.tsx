/*
 * Shows how often agents read the items they were reminded of, and offers changes to the rules
 * that do badly. The log's sums come in through `useStats`; `reachedFor` joins them with each
 * rule's `when` and the chosen program into sorted rows and totals, which the page draws as one
 * line per item. Opening a line shows the reasons agents gave and the fixes that its rule allows.
 * A pressed fix goes back up to the page, which changes the rule in the current folder. The page
 * itself holds only the sums, the chosen program and the id of the open row.
 */
import { useEffect, useMemo, useState } from "react";
import type { PlaybookRule } from "../../../shared/library/playbook";
import type { LibraryStats } from "../../../shared/library/uses";
import { brandOf, PROVIDER_IDS } from "../../../shared/providers";
import { useFolder } from "../../state/projects";
import { createBatcher } from "../../ui/batch";
import { Select } from "../../ui/Controls";
import { lookOn } from "../../ui/lookUp";
import { qm } from "../../ui/qm";
import { toast } from "../../ui/toasts";
import { together } from "../../ui/together";
import { useLibrary } from "../known";
import { useEffectiveRules } from "../playbook/PlaybookSection";
import { fixesFor, fixRule, type RuleFix } from "../playbook/playbooks";
import { type ReachProgram, type ReachRow, reachedFor } from "./libraryStats";
import "./usage.css";

const BURST_MS = 300;

/**
 * "both" comes first and is also what the page starts with; the rest follow the list of providers,
 * so a new provider turns up here by itself.
 */
const PROGRAMS: readonly { value: ReachProgram; label: string }[] = [
  { value: "both", label: "Both programs" },
  ...PROVIDER_IDS.map((id) => ({ value: id, label: brandOf(id) })),
];

/** The log's sums, kept up as agents go on. */
function useStats(): LibraryStats | undefined {
  const [stats, setStats] = useState<LibraryStats>();
  useEffect(() => {
    // Agents can add many log lines in quick succession. Each one only tells the batcher, which
    // asks for the sums again per burst and not per line. What is handed back stops the batcher
    // and the listener together, so that no late call comes after the page has gone.
    const inBursts = (again: () => void) => {
      const uses = createBatcher<void>(BURST_MS, again);
      return together(
        uses.stop,
        qm.onLibraryUse(() => uses.later()),
      );
    };
    // What `lookOn` returns is the effect's cleanup, and the empty list of dependencies keeps it
    // to one subscription for as long as the page is mounted.
    return lookOn(qm.library.stats, setStats, inBursts);
  }, []);
  return stats;
}

/** Whether agents read what they are pointed at, and what to do where they don't. */
export function LibraryReach() {
  const folder = useFolder();
  const items = useLibrary((known) => known.items);
  const rules = useEffectiveRules(folder);
  const stats = useStats();
  const [program, setProgram] = useState<ReachProgram>("both");
  // The id of the one open row, so opening another closes the first. It is kept by id and not by
  // place, because rows can change order when new sums arrive.
  const [open, setOpen] = useState<string>();
  // Stays undefined until the sums are there. An item without a rule gets an empty `when`, which
  // the verdict reads as having none.
  const reach = useMemo(() => {
    const whens = new Map(rules.map(({ id, when }) => [id, when]));
    return stats && reachedFor(stats, program, (id) => whens.get(id) ?? "");
  }, [stats, program, rules]);
  // Changes the rule in the folder on show. "when" gets no toast, and `FIXED` has no words for it;
  // the other two fixes are confirmed with the item's name, or its id if the library no longer
  // lists it.
  const fix = (id: string, how: RuleFix) => {
    fixRule(folder, id, how);
    const name = items.find((item) => item.id === id)?.name ?? id;
    if (how !== "when") toast(`${name} ${FIXED[how]}`, "ok");
  };
  // Stands below all the hooks, which must run in the same order on every render. Until the sums
  // come, the page is an empty frame.
  if (!reach) return <div className="room-main usage-page" />;

  const { rows, reminded, related, read, declined, share } = reach;
  // The scale that the bars of all rows share: the largest related count. The 1 keeps the division
  // sound when there are no rows, or none with a related prompt.
  const most = Math.max(1, ...rows.map((row) => row.related));
  return (
    <div className="room-main usage-page">
      <header>
        <p>
          {rows.length === 0 ? (
            "No agent has been reminded of an item yet. This fills in as agents work."
          ) : (
            <>
              Reminded <b>{reminded} times</b>. On <b>{related}</b> prompts that looked related to an item, agents read
              it <b>{read} times</b> ({share}%) and said it did not apply <b>{declined} times</b>.
            </>
          )}
        </p>
        <span className="across end">
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is its child */}
          <label className="text-quiet text-s across program-choice">
            Program
            <Select<ReachProgram>
              label="Program for these numbers"
              value={program}
              choices={PROGRAMS}
              onChange={setProgram}
            />
          </label>
        </span>
      </header>
      <ul className="reach" aria-label="Items agents were reminded of">
        {rows.map((row) => (
          <li key={row.id}>
            <ReachLine
              row={row}
              name={items.find(({ id }) => id === row.id)?.name ?? row.id}
              most={most}
              open={row.id === open}
              onToggle={() => setOpen(row.id === open ? undefined : row.id)}
            />
            {row.id === open && (
              <Opened row={row} rule={rules.find(({ id }) => id === row.id)} onFix={(how) => fix(row.id, how)} />
            )}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The label for "when" is missing here because it depends on the verdict; `Opened` adds it.
 */
const FIX_WORDS = { firm: "Make it firm", step: "Make it a step" };
const FIXED = {
  firm: "is a firm rule now. Agents hear it from their next start.",
  step: "is put in by a workflow’s step now. Agents hear it from their next start.",
};

/**
 * The least width of a bar in percent, so that a small count can still be seen: 1 of 200 would be
 * 0.5% and is drawn as 3%. A count of zero gets no bar at all.
 */
const SHORTEST = 3;

interface ReachLineProps {
  row: ReachRow;
  name: string;
  most: number;
  open: boolean;
  onToggle(): void;
}

function ReachLine({ row, name, most, open, onToggle }: ReachLineProps) {
  const { reminded, related, read, declined, health, text } = row;
  // Gives three cells without a wrapper, so that label, bar and number are direct children of
  // `reach-bars`. The tone is a class name; the "read" bar takes the row's health, and so looks
  // different from verdict to verdict.
  const bar = (label: string, count: number, tone: string, hint?: string) => (
    <>
      <span data-hint={hint}>{label}</span>
      <span>
        {count > 0 && <i className={tone} style={{ width: `${Math.max(SHORTEST, (count / most) * 100)}%` }} />}
      </span>
      <span className="num">{count}</span>
    </>
  );
  return (
    <button type="button" className="lifts reach-row" aria-expanded={open} onClick={onToggle}>
      <span>
        <strong className="cut">{name}</strong>
        <small className="own-line">reminded {reminded}×</small>
      </span>
      <span className="note reach-bars">
        {bar("related", related, "related")}
        {bar("read", read, health)}
        {bar("said no", declined, "", "The agent said it did not apply, and why")}
      </span>
      <span>{text}</span>
    </button>
  );
}

function Opened({ row, rule, onFix }: { row: ReachRow; rule?: PlaybookRule; onFix(fix: RuleFix): void }) {
  // The advice sits inside the box of reasons and shows only when some agent gave one; the text on
  // the line above already carries the verdict.
  const { id, kind, health, reasons, advice } = row;
  const fixes = fixesFor(rule);
  // The fix that gets the primary button: making it firm when the item is ignored and the rule
  // allows that, otherwise the first one offered. With no fixes this is undefined, and no buttons
  // are drawn.
  const main = kind === "ignored" && fixes.includes("firm") ? "firm" : fixes[0];
  const words = { when: kind === "broad" ? "Write a narrower when" : "Write a when", ...FIX_WORDS };
  // An item keeps its row for as long as the log has counts for it, even when its rule has been
  // removed or switched off.
  const isOut = !rule || rule.mode === "off";
  return (
    <div className="stack reach-open">
      {isOut && <p className="faint">It is out of the playbook now, and agents aren’t reminded of it any more.</p>}
      {reasons.length > 0 && (
        <div className="box" role="group" aria-label={`What agents said about ${id}`}>
          <h4>What agents said when they passed it over</h4>
          <ul>
            {reasons.map(({ reason, count }) => (
              <li key={reason}>
                “{reason}”{count > 1 && ` ×${count}`}
              </li>
            ))}
          </ul>
          {advice && <p>{advice}</p>}
        </div>
      )}
      {(health === "bad" || health === "mid") && fixes.length > 0 && (
        <div className="choices">
          {fixes.map((fix) => (
            <button
              key={fix}
              type="button"
              className={`btn ${fix === main ? "primary" : ""}`}
              onClick={() => onFix(fix)}
            >
              {words[fix]}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
