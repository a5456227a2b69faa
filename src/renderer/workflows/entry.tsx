/*
 * Hands the app the workflow parts of the chat as one View, whose start sets three listeners going
 * and returns one function for them all.
 */
import type { View } from "../state/views";
import { followWorkflows } from "../state/workflows";
import { together } from "../ui/together";
import { keepWords, WorkflowGates } from "./gates/WorkflowGates";
import { BranchEnd } from "./landing/StepCard";
import { hearReceipts, isReceipt, Receipt } from "./Receipt";
import { TaskBar } from "./track/TaskBar";

function start(): () => void {
  return together(followWorkflows(), hearReceipts(), keepWords());
}

export const workflows: View = {
  start,
  chat: { Top: TaskBar, End: BranchEnd, Asks: WorkflowGates, message: { is: isReceipt, Card: Receipt } },
};
