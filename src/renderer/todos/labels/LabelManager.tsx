/*
 * Lists the board's labels for renaming, recolouring and removing, with a field for new ones. Each
 * line sends its own change straight to the board; there is no common save. The lines are keyed by
 * name, so a renamed label comes back as a new line with fresh state.
 */
import { useContext, useState } from "react";
import type { TodoLabel } from "../../../shared/todos/board";
import { counted } from "../../../shared/words";
import { AskContext } from "../../ui/AskContext";
import { Field, LinkButton } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { Popup } from "../../ui/Popup";
import { useChange } from "../change";
import { useWhenGone } from "../useWhenGone";
import { ColorPicker } from "./ColorPicker";

interface LabelManagerProps {
  labels: readonly TodoLabel[];
  /**
   * Tasks per label name. A label without an entry counts as 0.
   */
  counts: ReadonlyMap<string, number>;
  onBack(): void;
  onClose(): void;
}

/** The board's labels: new ones, their names and colours. */
export function LabelManager({ labels, counts, onBack, onClose }: LabelManagerProps) {
  const change = useChange();
  return (
    <Popup label="Manage labels" className="label-manager" onClose={onClose}>
      <header>
        <LinkButton ref={withKeyboard} onClick={onBack}>
          ← Labels
        </LinkButton>
        <strong>Manage labels</strong>
      </header>
      {labels.length === 0 && <p className="faint">No labels yet. Add one here, or from a task.</p>}
      <ul className="plain">
        {labels.map((label) => (
          <LabelLine key={label.name} label={label} count={counts.get(label.name) ?? 0} />
        ))}
      </ul>
      <input
        className="field one-line"
        aria-label="New label name"
        placeholder="+ New label"
        onKeyDown={(event) => {
          // The field isn't controlled by React: its text is read on Enter and emptied at once,
          // ready for the next name. Blanks alone add nothing.
          const name = event.currentTarget.value.trim();
          if (event.key !== "Enter" || !name) return;
          event.currentTarget.value = "";
          void change((todos, folder) => todos.addLabel(folder, name));
        }}
      />
    </Popup>
  );
}

function LabelLine({ label: { name, color }, count }: { label: TodoLabel; count: number }) {
  const ask = useContext(AskContext);
  const change = useChange();
  // Undefined while nobody types, and the field then follows the board's name. An emptied field is
  // "" and stays empty until it is left.
  const [typed, setTyped] = useState<string>();
  const rename = () => {
    const next = typed?.trim();
    // Cleared before sending, so a second call finds nothing to do. For "bug", a typed " bug "
    // sends nothing, " Bug " sends "Bug", and an emptied field falls back to the old name.
    setTyped(undefined);
    if (next && next !== name) void change((todos, folder) => todos.renameLabel(folder, name, next));
  };
  // A name still being typed when the line goes is saved, too. After a blur this does nothing, as
  // typed is already cleared.
  useWhenGone(rename);
  const remove = async () => {
    const sure = await ask({
      title: `Remove the label “${name}”?`,
      body: count > 0 ? `It is taken off ${counted(count, "task")}. The tasks stay.` : "No task has it.",
      confirm: "Remove",
      danger: true,
    });
    // The label's name is what identifies it to the board, here as in renaming and recolouring.
    if (sure) void change((todos, folder) => todos.removeLabel(folder, name));
  };
  return (
    <li className="across">
      <ColorPicker
        name={name}
        color={color}
        onPick={(picked) => void change((todos, folder) => todos.recolorLabel(folder, name, picked))}
      />
      <Field
        className="one-line"
        aria-label={`Name of ${name}`}
        value={typed ?? name}
        onChange={setTyped}
        onBlur={rename}
        onKeyDown={(event) => event.key === "Enter" && event.currentTarget.blur()}
      />
      <span className="faint num" data-hint="Tasks with it">
        {count}
      </span>
      <button
        type="button"
        className="btn small danger soft"
        aria-label={`Remove ${name}`}
        onClick={() => void remove()}
      >
        Remove
      </button>
    </li>
  );
}
