import { patchPrefs, useSetting } from "../state/preferences";
import { Setting } from "../ui/Setting";
import { TrackingCost } from "./TrackingCost";
import { WholeNumber } from "./WholeNumber";

/** Whether the person's requests become tasks; `limits` asks how many lists agents may make, too. */
export function TodosSetting({ limits }: { limits: boolean }) {
  // The preference is a word, not a boolean: only "full" counts as on, and switching off stores
  // "deferred".
  const isFull = useSetting("todoTracking") === "full";
  return (
    <Setting
      name="Track requests as todos"
      about="What you ask of agents shows on the project's todo board"
      on={isFull}
      onChange={(on) => patchPrefs({ todoTracking: on ? "full" : "deferred" })}
    >
      <TrackingCost full={isFull} />
      {limits && <ListLimit />}
    </Setting>
  );
}

/**
 * A component of its own, so the limit is read only where `limits` asks for it. The field takes up
 * to 1,000, and 0 means no limit, not no lists.
 */
function ListLimit() {
  const limit = useSetting("todoListLimit");
  return (
    <WholeNumber
      label="Most lists that agents may make"
      note="0 is no limit. You can always add more yourself."
      most={1_000}
      value={limit}
      onChange={(todoListLimit) => patchPrefs({ todoListLimit })}
    />
  );
}
