import type { View } from "../state/views";
import { followWorkflows } from "../state/workflows";

export const workflows: View = { start: followWorkflows };
