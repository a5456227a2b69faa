// What an agent's branch still needs, at the end of its conversation.
import { fillChats } from "../../../src/renderer/chat/parts";
import { setAgents } from "../../../src/renderer/state/agents";
import { workflows } from "../../../src/renderer/workflows/entry";
import type { AuditFinding } from "../../../src/shared/workflows/events";
import type { BranchCheck, HeldMerge, MergeCheck } from "../../../src/shared/workflows/landing";
import { makeAgents } from "../crew";
import type { Scene } from "../stage";
import { talker } from "../talk";
import { chatScene } from "./chat";

/**
 * Made once and handed to every scene here, so a change to its items would show in all of them.
 */
const TALK = talker().you("Let people pay with a gift card.").says("It is built, and every test passes.");

/**
 * Files are gathered from the remaining arguments; a finding without any gets an empty list, as
 * the third one below does.
 */
const finding = (kind: AuditFinding["kind"], text: string, ...files: string[]) => ({ kind, text, files, seen: false });
const FINDINGS = [
  finding(
    "out-of-scope",
    "Refunds can go onto a gift card now. The plan leaves that out.",
    "cart/refund.ts",
    "db/refunds.sql",
  ),
  finding("goal-unmet", "A card pays for an order in full only: the rest is refused.", "cart/total.ts"),
  finding("guess-wrong", "The rest of a card is kept for one year, not for three."),
];

/**
 * An empty list is kept as it is and gives a finished audit with nothing found; the three findings
 * step in when the argument is left out.
 */
const audited = (findings = FINDINGS): MergeCheck["audit"] => ({
  state: "done",
  head: "h",
  t: Date.now(),
  findings,
  model: "haiku",
  files: 4,
  lines: 120,
  truncated: false,
});

/**
 * Lays a scene's differences over a plain state in which nothing blocks. An empty object for merge
 * means that plain state, while null means there is no merge to check at all.
 */
function end(merge: Partial<MergeCheck> | null, holds: HeldMerge[] = [], more: Partial<BranchCheck> = {}): Scene {
  const chat = chatScene(TALK.items);
  // Built even when merge is null, as spreading null adds nothing; the status below then drops it.
  const check: MergeCheck = {
    run: { id: "r", title: "Gift cards at checkout" },
    plan: "approved",
    planned: null,
    commits: 3,
    flagged: 0,
    audit: { state: "off", reason: "workflow" },
    asideAudit: false,
    checks: [],
    blocking: [],
    notes: [],
    ...merge,
  };
  // The extra fields come last, so a scene can overrule the branch, the base or whether the branch
  // is unrelated.
  const status: BranchCheck = {
    unrelated: false,
    branch: "qm/ann",
    base: "main",
    merge: merge && check,
    ...more,
  };
  return {
    answers: {
      ...chat.answers,
      "workflows:summary": () => ({ version: "1", runs: [], open: 0, spend: {}, unapproved: [], letOut: [] }),
      "landing:holds": () => holds,
      "finish:check": () => status,
    },
    // The workflow's part of the chat and the agents have to be in place before the chat is drawn.
    // The branch and base given to the agent are those of the status above.
    view() {
      fillChats([workflows.chat!]);
      setAgents(makeAgents(1).map((agent) => ({ ...agent, branch: "qm/ann", base: "main" })));
      return chat.view();
    },
    play: () => void workflows.start!(),
  };
}

/**
 * Names the same head "h" as the audit, so the hold and the audit speak of one commit.
 */
const held: HeldMerge[] = [{ agentId: "agent-0", head: "h", held: [], declined: false, since: 0 }];

const asks = ['"Build" has not been reported.', '"Land" has not been approved.'];

/**
 * The number in a blocking text is plain words: "3 audit findings" is right while FINDINGS has
 * three entries, so change both together.
 */
export const scenes: Record<string, Scene> = {
  "held-merge": end({}, [{ ...held[0]!, held: asks, merges: true }]),
  held: end({ land: "pr", blocking: ["The plan of round 2 is not approved."] }, held),
  "held-findings": end({ land: "pr", blocking: ["3 audit findings have not been seen."], audit: audited() }, held),
  running: end({ audit: { state: "running", since: Date.now() - 12_000 } }),
  findings: end({ audit: audited() }),
  aside: end({ audit: audited(), asideAudit: true }),
  clean: end({ audit: audited([]) }),
  failed: end({ audit: { state: "failed", reason: "claude did not answer within 120 seconds." } }),
  unrelated: end(null, [], { unrelated: true }),
};
