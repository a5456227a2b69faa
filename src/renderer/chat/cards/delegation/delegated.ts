// What became of the calls by which an agent handed out work.
import type { SubagentInfo } from "../../../../shared/chat";
import { isOffices, isSpawnCall, type SubagentState, subagentState } from "../../../../shared/subagents";
import type { DelegationCall } from "../../row";

/** By then there is a record of whoever was started. */
const RECORDED_MS = 15_000;

/** The subagent that each call started, in the order of the calls. */
export function pairSubagents(
  calls: readonly DelegationCall[],
  infos: readonly SubagentInfo[],
): (SubagentInfo | undefined)[] {
  const taken = new Set<SubagentInfo>();
  const take = (isMine: (info: SubagentInfo) => boolean) => {
    const found = infos.find((info) => !taken.has(info) && isMine(info));
    if (found) taken.add(found);
    return found;
  };
  const named = calls.map(({ toolUseId, answer }) =>
    take(({ toolUseId: by, agentId }) => by === toolUseId || (answer !== undefined && agentId === answer.id)),
  );
  // Only a call that the subagent didn't answer goes by what it asked for, and never to one that was there before it.
  return named.map((found, i) => {
    const { run, description, subagentType } = calls[i]!;
    if (found || (run.result && !run.result.cutOff)) return found;
    return take(
      (info) =>
        isOffices(info) && info.description === description && info.type === subagentType && info.startedAt >= run.at,
    );
  });
}

interface Delegated {
  call: DelegationCall;
  info?: SubagentInfo;
  state: SubagentState;
  /** Its answer, or why there is none, as far as the records don't tell any more. */
  said?: string;
}

/** With `known` the records were asked for: what they don't hold is over. */
export function delegated(
  call: DelegationCall,
  info: SubagentInfo | undefined,
  known: boolean,
  now: number,
): Delegated {
  const { run, answer } = call;
  // An agent that was at work when the call was stopped may go on; the program's own subagents end with it.
  const mayGoOn = info && run.result?.cutOff && isSpawnCall(run.name);
  if (run.result?.isError && !mayGoOn) return { call, state: "stopped", said: run.result.text };
  if (info) return { call, info, state: subagentState(info, now), said: info.done ? undefined : answer?.report };
  if (answer?.report) return { call, state: answer.status === "done" ? "done" : "stopped", said: answer.report };
  if (!run.result) return { call, state: "waiting" };
  if (isSpawnCall(run.name)) return { call, state: known ? "stopped" : "waiting" };
  // What runs in the background is answered at once, by its program alone.
  if (now - run.at < RECORDED_MS) return { call, state: "waiting" };
  return { call, state: "done", said: run.result.text };
}
