/*
 * Plugs usage and the weekly rewind into the app as one View: header buttons, the windows they
 * open, and a watch on limits to start. The names in Openable, in `opens` and in `windows` must
 * agree.
 */
import { counted } from "../../shared/words";
import { useLowLimits, watchLimits } from "../state/limits";
import { OpenButton } from "../state/OpenButton";
import type { View } from "../state/views";
import { late } from "../ui/late";

declare module "../state/open" {
  interface Openable {
    /** What agents cost, what is left of the allowances, and what fills the disk. */
    usage: object;
    /** One week of work after the other. */
    rewind: object;
  }
}

/**
 * The dynamic import keeps the window's code out of this module; `then` picks the named export.
 */
const UsageModal = late(() => import("./UsageModal").then((file) => file.UsageModal));
const RewindModal = late(() => import("./rewind/RewindModal").then((file) => file.RewindModal));

function Buttons() {
  // At 0 the button falls back to its plain label and tip, without a badge.
  const low = useLowLimits();
  return (
    <>
      <OpenButton
        opens="usage"
        icon="money"
        label={low > 0 ? `Usage ${low}` : "Usage"}
        tip={low > 0 ? `${counted(low, "usage limit")} nearly used up` : "Limits and what the agents have cost"}
        badge={low > 0 ? low : undefined}
        calm
      />
      <OpenButton opens="rewind" icon="week" label="Weekly Rewind" tip="Your week of agent work" />
    </>
  );
}

/**
 * `start` passes the function on; it isn't called here.
 */
export const usage: View = {
  Header: Buttons,
  windows: { usage: UsageModal, rewind: RewindModal },
  start: watchLimits,
};
