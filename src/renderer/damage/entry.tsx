import { useEffect, useState } from "react";
import type { KeptFile } from "../../shared/keptFile";
import { listed } from "../../shared/words";
import type { View } from "../state/views";
import { LinkButton } from "../ui/Controls";
import { NoticeLine } from "../ui/NoticeLine";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";

/** From the app's folder on: the board of a project and its playbook have the same name. */
const nameOf = (path: string) => path.split(/[/\\]\.[^/\\]+[/\\]/).at(-1)!;

/** Says which of the app's files were damaged, and where they are as they were. */
function DamagedFiles() {
  const [files, setFiles] = useState<readonly KeptFile[]>([]);
  const [dismissed, setDismissed] = useState(0);
  useEffect(() => {
    const load = () => void qm.damagedFiles().then(setFiles, () => {});
    load();
    return qm.onDamagedFile(load);
  }, []);
  const [first, ...more] = files.slice(dismissed);
  if (!first) return null;
  return (
    <NoticeLine onDismiss={() => setDismissed(files.length)}>
      <span>
        Quillmoor couldn't read all of {listed([first, ...more].map(({ file }) => nameOf(file)))}.{" "}
        {more.length ? "The files are kept as they were." : "The file is kept as it was."}
      </span>
      <LinkButton onClick={() => run(() => qm.revealShow("", first.kept))}>
        {more.length ? "Show the first" : "Show it"}
      </LinkButton>
    </NoticeLine>
  );
}

/** Says why nothing is saved, as long as it is so: what agents say then doesn't reach their conversations either. */
function NotSaved() {
  const [why, setWhy] = useState("");
  useEffect(() => {
    qm.savingTrouble().then(setWhy, () => {});
    return qm.onSaving(setWhy);
  }, []);
  if (!why) return null;
  return (
    <NoticeLine trouble onDismiss={() => setWhy("")}>
      <span>
        <b>Nothing can be saved now</b>, and chats may lack what agents say. {why}
      </span>
    </NoticeLine>
  );
}

const Damage = () => (
  <>
    <NotSaved />
    <DamagedFiles />
  </>
);

export const damage: View = { Notice: Damage };
