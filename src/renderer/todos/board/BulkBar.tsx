/*
 * Shows the bar for the picked tasks and turns each button into one BulkOp for onBulk. The bar
 * keeps no state: which buttons stand there follows from the tasks passed in. Only removing asks
 * first.
 */
import { useContext } from "react";
import type { BulkOp, Todo } from "../../../shared/todos/board";
import { counted } from "../../../shared/words";
import { AskContext } from "../../ui/AskContext";
import { SmallButton, SmallMainButton } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { PickBar } from "../../ui/List";
import { ListMenu } from "../ListMenu";
import { isDone } from "../todoView";

interface BulkBarProps {
  todos: readonly Todo[];
  lists: readonly string[];
  onBulk(op: BulkOp): void;
  onClear(): void;
}

/** What can be done with all picked tasks at once. */
export function BulkBar({ todos, lists, onBulk, onClear }: BulkBarProps) {
  const ask = useContext(AskContext);
  const count = todos.length;
  // Decides which way the switch goes. With 2 of 3 marked this is false, so the button marks all
  // three; only when all are marked does it take the mark off.
  const allNeedYou = todos.every(({ needsYou }) => needsYou);
  const remove = async () => {
    const sure = await ask({
      title: `Remove ${counted(count, "task")}?`,
      body: "They are deleted for you and for the agents. This cannot be undone.",
      confirm: `Remove ${count}`,
      danger: true,
    });
    // A question that was turned down leaves the tasks and the selection alone.
    if (sure) onBulk({ op: "remove" });
  };
  // A mixed selection gets both Mark done and Reopen; otherwise only the one that would change
  // something is there.
  return (
    <PickBar label="Selected tasks" count={count} onClear={onClear}>
      {!todos.every(isDone) && <SmallMainButton onClick={() => onBulk({ op: "done" })}>Mark done</SmallMainButton>}
      {todos.some(isDone) && <SmallButton onClick={() => onBulk({ op: "reopen" })}>Reopen</SmallButton>}
      <ListMenu
        label="Move to"
        menu="Move the selected tasks to"
        field="New list name for the selected tasks"
        className="btn small"
        place="above"
        lists={lists}
        onPick={(list) => onBulk({ op: "move", list })}
      >
        Move to
        <OutlineIcon name="chevron" size={12} />
      </ListMenu>
      <SmallButton onClick={() => onBulk({ op: "needsYou", on: !allNeedYou })}>
        {allNeedYou ? "Needs you off" : "Needs you"}
      </SmallButton>
      <button type="button" className="btn small danger soft" onClick={() => void remove()}>
        Remove
      </button>
    </PickBar>
  );
}
