/*
 * Checks which card `stepCardOf` makes of a hold, a merge check and the time, or that it makes
 * none. Small builders give a plain base case, and each test overrides the fields it is about.
 * Times are fixed numbers, so no clock has to be faked.
 */
import { expect, it } from "vitest";
import type { AuditFinding } from "../../../shared/workflows/events";
import type { AuditState, MergeCheck } from "../../../shared/workflows/landing";
import { asksOf, stepCardOf } from "./landingCard";

const merge = (audit: AuditState, more: Partial<MergeCheck> = {}): MergeCheck => ({
  run: { id: "r", title: "Door" },
  plan: "approved",
  planned: null,
  commits: 3,
  flagged: 0,
  audit,
  asideAudit: false,
  checks: [],
  blocking: [],
  notes: [],
  ...more,
});
const done = (findings: (AuditFinding & { seen: boolean })[]): AuditState =>
  ({ state: "done", t: 1000, findings, files: 1, lines: 1, truncated: false }) as AuditState;
const finding = (seen = false, files?: string[]) => ({ kind: "out-of-scope" as const, text: "Too much.", seen, files });
/**
 * `now` is 2000 and audits from `done` carry the time 1000, so a clean one is one second old
 * unless a case says otherwise.
 */
const card = (of: Partial<Parameters<typeof stepCardOf>[0]>) =>
  stepCardOf({ held: false, working: false, now: 2000, ...of });

it("lists what holds a push, and then the findings", () => {
  // Two reasons and five unseen findings make seven lines; six are listed and `more` counts the
  // last. The indexes start at 1 because the finding at 0 was seen: they are places in the full
  // list, not in the shown one.
  const findings = [finding(true), ...Array.from({ length: 5 }, () => finding(false, ["a", "b"]))];
  const held = card({ held: true, merge: merge(done(findings), { land: "pr", blocking: ["One.", "Two."] }) })!;
  expect(held).toMatchObject({ tag: "PUSH HELD", title: "2 things hold the push", more: 1 });
  expect(held.lines.map(({ index }) => index)).toEqual([undefined, undefined, 1, 2, 3, 4]);
  expect(held.lines[2]!.where).toBe("out of scope · 2 files");
});

it("asks for the person's word alone where nothing else holds a merge of the agent's own", () => {
  const reasons = ['"Land" has not been approved.'];
  const asks = (more: Partial<MergeCheck>, audit: AuditState = { state: "off", reason: "workflow" }) =>
    card({ held: true, asks: { what: "merge", reasons }, merge: merge(audit, more) });
  // `toMatchObject` looks at the named fields alone, so these lines prove what is offered, not
  // that other actions are missing.
  expect(asks({})).toMatchObject({ tag: "LAND HELD", lines: [{ text: reasons[0] }], actions: { allow: true } });
  expect(asks({ blocking: ["One."] })?.actions).toMatchObject({ aside: true });
  expect(asks({}, done([finding()]))?.actions).toMatchObject({ seenAll: true, aside: true });
});

it("asks about other agents' work that goes along, though the agent has no task, or the person let its own", () => {
  const hold = { agentId: "owl", head: "h", held: ["Fox's."], declined: false, since: 0, also: ["h"] };
  const own = merge({ state: "off", reason: "workflow" }, { land: "pr" });
  // The loop's `merge` hides the builder of that name, so `own` is built beforehand.
  for (const merge of [undefined, own]) {
    expect(card({ held: true, merge, asks: asksOf(hold, merge, true) })).toMatchObject({
      tag: "PUSH HELD",
      lines: [{ text: "Fox's." }],
      actions: { aside: true },
    });
  }
});

// The last entry is the expected `kind`, with undefined for no card. The same clean audit is there
// twice: at 2000 it is one second old and shown, at 7000 it is six seconds old and gone.
it.each<[string, Partial<Parameters<typeof stepCardOf>[0]>, string | undefined]>([
  ["nothing while the agent works", { working: true, unrelated: { branch: "a", base: "main" } }, undefined],
  ["a branch from elsewhere before anything else", { unrelated: { branch: "a", base: "main" } }, "unrelated"],
  [
    "nothing for a hold without a reason",
    { held: true, merge: merge(done([finding()]), { asideAudit: true }) },
    undefined,
  ],
  ["what git holds of an agent without a branch", { held: true, asks: { what: "push", reasons: ["One."] } }, "hold"],
  ["the audit set aside", { merge: merge(done([finding()]), { asideAudit: true }) }, "aside"],
  ["an audit that found nothing", { merge: merge(done([])) }, "clean"],
  ["only for a moment", { merge: merge(done([])), now: 7000 }, undefined],
  ["a failed audit", { merge: merge({ state: "failed", reason: "No answer." }) }, "failed"],
  ["what is to be looked at", { merge: merge(done([finding()])) }, "audit"],
  ["nothing once all was seen", { merge: merge(done([finding(true)])) }, undefined],
])("shows %s", (_, of, kind) => {
  expect(card(of)?.kind).toBe(kind);
});
