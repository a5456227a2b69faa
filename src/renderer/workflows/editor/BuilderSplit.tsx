/*
 * Shows the chat with a builder agent next to what it has proposed, and keeps the two in step.
 * `useDraft` holds the proposal, fed by queries to the main side and by what `Proposal` reports
 * through `onView`. As long as there is no draft, the saved workflow stands in its place, or a
 * hint if there is none. The bar on top is shared: its title is the split's own until a draft
 * exists, then `Proposal` is given the element.
 */
import { useCallback, useEffect, useState } from "react";
import type { ListedAgent } from "../../../shared/agents";
import { formatCost } from "../../../shared/amounts";
import type { DraftView } from "../../../shared/workflows/drafts";
import type { WorkflowEntry } from "../../../shared/workflows/entries";
import { ChatPane } from "../../chat/ChatPane";
import { useFolder } from "../../state/projects";
import { useWorld } from "../../state/world";
import { SmallButton } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { lookOn, lookUp } from "../../ui/lookUp";
import { qm } from "../../ui/qm";
import { Empty } from "../../ui/Room";
import { FlowCanvas } from "../flow/FlowCanvas";
import { History } from "./History";
import { Proposal } from "./Proposal";
import { type Edited, SCOPE_LABEL, savedEntry } from "./scopes";
import "./builder.css";
import "./editor.css";

export interface Building {
  /** The builder. */
  agent: ListedAgent;
  /** The saved workflow that is changed; missing for a new one. */
  editing?: Edited;
}

/**
 * `onBack` leaves the split for the list; `onSaved` is handed through to `Proposal`, and nothing
 * here calls it.
 */
interface BuilderSplitProps extends Building {
  onBack(): void;
  onSaved(entry: WorkflowEntry): void;
}

/** The draft, kept up as the builder and the person go on; undefined before it was asked for, null for none. */
function useDraft(agentId: string, folder: string | undefined) {
  const [draft, setDraft] = useState<DraftView | null>();
  useEffect(() => {
    // A failed query looks like having no draft, and so takes a shown one away.
    const ask = () => qm.workflows.proposal(agentId, folder).catch(() => null);
    // Keeping `now` itself, not an equal copy, lets React skip the render. With a draft of `at` 20
    // shown, an answer of `at` 15 is dropped, while one of 25 replaces it if anything differs.
    const take = (next: DraftView | null) =>
      setDraft((now) => {
        // With nothing on one side there is no time to compare, so the answer counts as it is,
        // null included.
        if (!now || !next) return next;
        // An edit's answer may have come meanwhile. And agents report all the time, which mostly changes nothing here.
        return next.at < now.at || JSON.stringify(now) === JSON.stringify(next) ? now : next;
      });
    // What `lookOn` returns is the effect's cleanup: it must be passed on, or the look for a
    // former agent or folder would go on.
    return lookOn(ask, take, qm.onWorkflows);
  }, [agentId, folder]);
  // The setter goes out too, so that a view that is already at hand can be put in without the
  // comparison above.
  return [draft, setDraft] as const;
}

/**
 * The order counts: when editing, an untouched draft is still no change, so this is asked before
 * the draft is taken for a proposal. For a new workflow `untouched` is not looked at.
 */
function statusOf(editing: boolean, draft: DraftView | null | undefined): string {
  if (editing && (!draft || draft.untouched)) return "no changes yet";
  if (!draft) return "no draft yet";
  return draft.saved ? "proposed a change" : "proposed a new workflow";
}

/** The chat with the builder beside the draft that it proposes. */
export function BuilderSplit({ agent, editing, onBack, onSaved }: BuilderSplitProps) {
  const folder = useFolder() ?? undefined;
  const [draft, setDraft] = useDraft(agent.id, folder);
  // Hiding the chat leaves it mounted, so its state outlasts the toggle.
  const [chat, setChat] = useState(true);
  const [saved, setSaved] = useState<WorkflowEntry>();
  // State and not a ref: the element exists only after the first render, and setting it causes the
  // second one, in which `Proposal` can be given it.
  const [bar, setBar] = useState<Element | null>(null);
  const cost = useWorld(({ stats }) => stats.get(agent.id)?.costUsd ?? 0);
  // The effect depends on the id alone, so a new `editing` object for the same workflow doesn't
  // ask again.
  const editingId = editing?.id;
  useEffect(() => {
    // A new workflow has nothing saved to look up.
    if (!editingId) return;
    return lookUp(
      () => qm.workflows.definitions(folder),
      (entries) => setSaved(savedEntry(entries, editingId)),
    );
  }, [folder, editingId]);
  // Called without a view it sets null: the draft is gone and the saved workflow shows again. The
  // callback keeps its identity between renders, so `Proposal` can use it in effects without
  // running them anew.
  const onView = useCallback((view?: DraftView) => setDraft(view ?? null), [setDraft]);

  const status = statusOf(!!editing, draft);
  const verb = chat ? "Hide" : "Show";
  // The key on `Proposal` is the draft's workflow id: a draft of another workflow starts it
  // afresh, while a newer view of the same one keeps its state.
  return (
    <div className="tall stack builder">
      <div className="ruled across builder-bar">
        <SmallButton onClick={onBack}>← All workflows</SmallButton>
        {!draft && (
          <>
            <strong className="cut">{editing ? `Editing ${editing.name}` : "New workflow"}</strong>
            {saved && <span className="tag">{SCOPE_LABEL[saved.scope]}</span>}
            <span className="faint">{status}</span>
          </>
        )}
        <div ref={setBar} className="grow across draft-bar" />
        <span className="faint num" title="What this conversation has cost so far">
          {formatCost(cost)} this chat
        </span>
      </div>
      <div className="tall builder-body">
        <div className="builder-chat" hidden={!chat}>
          <ChatPane agent={agent} visible={chat} />
        </div>
        <button
          type="button"
          className="centred handle"
          aria-label={`${verb} the builder chat`}
          title={`${verb} the chat`}
          aria-expanded={chat}
          onClick={() => setChat(!chat)}
        >
          <OutlineIcon name="chevron" size={14} />
        </button>
        {draft && bar ? (
          <Proposal
            key={draft.workflow.id}
            {...{ bar, status, folder, onSaved, onView }}
            lead={editing && "Editing"}
            agentId={agent.id}
            view={draft}
          />
        ) : (
          <div className="grow stack no-draft">
            {saved?.workflow ? (
              <>
                <p>
                  <b>{saved.workflow.name}</b> as it is saved. The builder's changes will appear here as a draft, and
                  nothing is saved until you press a button.
                </p>
                <FlowCanvas steps={saved.workflow.steps} skillStates={saved.skills} />
              </>
            ) : (
              <Empty icon="workflow" title="Nothing proposed yet">
                The builder asks a question or two, then puts its draft here. It cannot save anything: you do, with a
                button.
              </Empty>
            )}
            {editingId && <History folder={folder} id={editingId} />}
          </div>
        )}
      </div>
    </div>
  );
}
