import type { ListedAgent } from "../../shared/agents";
import { select } from "../state/agentActions";
import { agentOf, useTeam } from "../state/agents";
import { chooseHome, setFileTab, showPanel, showView, useLayout } from "../state/layout";
import { folderName } from "../state/projects";
import type { View } from "../state/views";
import { late } from "../ui/late";
import { type FileRequest, onOpenFile, openPage } from "../ui/links";
import { qm } from "../ui/qm";

const FileView = late(() => import("./FileView").then((file) => file.FileView));

/** Pages and PDFs open in the agent's Preview, code in the agent's own worktree in the Code tab, the rest as a file. */
async function openFile({ agentId, path }: FileRequest): Promise<void> {
  const [facts] = await qm.fileInfo(agentId, [path]);
  if (facts?.kind === "html" || facts?.kind === "pdf") {
    return openPage(agentId, (await qm.fileUrl(agentId, facts.path)).url);
  }
  showPanel();
  // Picking the agent again would put what it waits for over the file.
  if (useTeam.getState().selected !== agentId) select(agentId);
  if (facts?.kind === "code" && facts.rel && agentOf(agentId)?.branch) return showView("code", { path: facts.rel });
  setFileTab(agentId, facts?.path ?? path);
  showView("file");
}

const useFile = ({ id }: ListedAgent) => useLayout((layout) => layout.fileTab[id]);

function File({ agent }: { agent: ListedAgent }) {
  const file = useFile(agent);
  if (!file) return null;
  return (
    <FileView
      key={file}
      agentId={agent.id}
      path={file}
      onClose={() => {
        setFileTab(agent.id, undefined);
        showView("chat");
      }}
      onAttached={() => chooseHome("chat")}
    />
  );
}

export const files: View = {
  tab: {
    name: "file",
    icon: "file",
    useFace(agent) {
      const file = useFile(agent);
      return file ? { label: folderName(file), about: file, named: true } : undefined;
    },
    Content: File,
  },
  start: () => onOpenFile(openFile),
};
