import { useState } from "react";
import { sizeText } from "../../../shared/amounts";
import type { ListedItem } from "../../../shared/library/items";
import type { SkillDeletePlan } from "../../../shared/library/skills";
import { counted } from "../../../shared/words";
import { SmallButton, SmallDangerButton } from "../../ui/Controls";
import { qm } from "../../ui/qm";
import { run, toast } from "../../ui/toasts";
import { Callout } from "../Callout";
import { ActionRow } from "./RemoveFrom";

interface SkillFooterProps {
  item: ListedItem;
  busy: boolean;
  /** Asks, at that button, whether it is to leave the library. */
  onRemove(at: DOMRect): void;
  onDeleted(): void;
}

interface Question {
  plan: SkillDeletePlan;
  /** The button that it stands at. */
  at: DOMRect;
}

function removeHint({ place, missing }: ListedItem): string {
  if (!place) return "The files are kept in the library, so this deletes them.";
  if (missing) return "Its folder is gone, so there is nothing left to delete.";
  if (place.kind === "plugin") return "Claude manages this skill: it can only be removed.";
  return "Keeps its files where they are";
}

/** The last ways out for a skill: out of the library, or deleted with its folder. */
export function SkillFooter({ item, busy, onRemove, onDeleted }: SkillFooterProps) {
  const { id, place, missing } = item;
  const [question, setQuestion] = useState<Question>();
  const ask = async (at: DOMRect) => {
    const plan = await qm.library.deletePlan(id);
    if (plan.refused) toast(plan.refused);
    else if (plan.files.length + plan.links.length > 0) setQuestion({ plan, at });
  };
  const close = () => setQuestion(undefined);

  return (
    <>
      <ActionRow
        icon={place ? "unlink" : "trash"}
        tone={place ? undefined : "danger"}
        label={place ? "Remove from library" : "Delete from the library"}
        hint={removeHint(item)}
        disabled={busy}
        onClick={({ currentTarget }) => onRemove(currentTarget.getBoundingClientRect())}
      />
      {place && !missing && place.kind !== "plugin" && (
        <ActionRow
          icon="trash"
          tone="danger"
          label="Delete…"
          hint="Removes its folder and every link that leads to it"
          disabled={busy}
          onClick={({ currentTarget }) => run(() => ask(currentTarget.getBoundingClientRect()))}
        />
      )}
      {question && (
        <DeleteQuestion
          {...question}
          busy={busy}
          onClose={close}
          onRemove={() => {
            close();
            onRemove(question.at);
          }}
          onDeleted={() => {
            close();
            onDeleted();
          }}
        />
      )}
    </>
  );
}

interface DeleteQuestionProps extends Question {
  busy: boolean;
  onClose(): void;
  onRemove(): void;
  onDeleted(): void;
}

function DeleteQuestion({ plan, at, busy, onClose, onRemove, onDeleted }: DeleteQuestionProps) {
  const { id, name, files, links, rules, tracked } = plan;
  const [sure, setSure] = useState(!tracked);
  const [deleting, setDeleting] = useState(false);
  const total = files.reduce((sum, { bytes = 0 }) => sum + bytes, 0);
  const remove = async () => {
    setDeleting(true);
    try {
      await qm.library.delete(id, tracked);
      onDeleted();
    } catch (error) {
      toast(error);
      onClose();
    }
  };
  return (
    <Callout at={at} tone="ask" label={`Delete ${name}`} onClose={onClose}>
      <strong>Delete {name}?</strong>
      <p>This removes its files and the links that lead to it. It cannot be undone.</p>
      <ul className="deleted">
        {files.map(({ path, bytes }) => (
          <li key={path}>
            {path}
            {bytes !== undefined && `  (${sizeText(bytes)})`}
          </li>
        ))}
        {links.map((link) => (
          <li key={link}>{`${link}  (a link)`}</li>
        ))}
        <li>the library's link</li>
      </ul>
      <p className="note">
        It will disappear from Claude Code, Antigravity
        {rules > 0 && ` and ${counted(rules, "playbook rule")} that name it`}.
      </p>
      {!sure && (
        <p className="warning">
          <strong>Git tracks this skill</strong> in its project: deleting it shows as a deletion there.
        </p>
      )}
      <div className="choices">
        <SmallDangerButton
          disabled={busy || deleting}
          // The second half of a double click deletes nothing.
          onClick={({ detail }) => (sure ? detail < 2 && void remove() : setSure(true))}
        >
          {sure ? `Delete ${total > 0 ? sizeText(total) : ""}`.trim() : "Delete anyway…"}
        </SmallDangerButton>
        <SmallButton onClick={onClose}>Keep it</SmallButton>
        <SmallButton onClick={onRemove}>Remove from library only</SmallButton>
      </div>
    </Callout>
  );
}
