import { watchLimits } from "../state/limits";
import type { View } from "../state/views";

export const usage: View = { start: watchLimits };
