/*
 * Registers the code tab as a view and feeds its panel from the agent's record and the live world.
 * The panel sits behind a dynamic import, so its code isn't loaded along with this module.
 */
import type { ListedAgent } from "../../shared/agents";
import { isAtWork } from "../state/fold";
import { chooseHome } from "../state/layout";
import type { View } from "../state/views";
import { useWorld } from "../state/world";
import { late } from "../ui/late";
import type { OpenFile } from "./openFile";

declare module "../state/layout" {
  interface Tabs {
    code: OpenFile;
  }
}

const CodePanel = late(() => import("./CodePanel").then((code) => code.CodePanel));

function Code({ agent: { id, name, branch, base, cwd }, place }: { agent: ListedAgent; place?: OpenFile }) {
  // An agent that the world doesn't hold yet counts as having done no work.
  const workDone = useWorld(({ world }) => world.get(id)?.workDone ?? 0);
  const working = useWorld(({ world }) => isAtWork(world.get(id)));
  // Of own and inPlace just one is set, depending on whether the agent has a branch.
  return (
    <CodePanel
      agentId={id}
      agentName={name}
      workDone={workDone}
      working={working}
      own={branch ? { branch, base: base ?? "" } : undefined}
      inPlace={branch ? undefined : { path: cwd }}
      openFile={place}
      onOpenChat={() => chooseHome("chat")}
    />
  );
}

export const code: View = {
  tab: {
    name: "code",
    icon: "code",
    useFace: ({ cwd }) => ({ label: "Code", about: "Changes and files in this branch", reveal: cwd }),
    Content: Code,
  },
};
