/*
 * Reads one file through the agent's id and shows its text in a scrolling section with a button to
 * close it.
 */
import { useEffect, useState } from "react";
import { errText } from "../../bridge/errors";
import { qm } from "../ui/qm";

interface FileViewProps {
  agentId: string;
  path: string;
  onClose(): void;
  /** Text was attached to the agent's message. */
  onAttached(): void;
}

/** A file that an agent named. */
export function FileView({ agentId, path, onClose }: FileViewProps) {
  const [text, setText] = useState("");
  // Reads again when the agent or the path changes. A failed read puts the error's message where
  // the text would be, so the person sees why there is no file.
  useEffect(() => {
    qm.fileRead(agentId, path).then(
      (file) => setText(file.text),
      (error) => setText(errText(error)),
    );
  }, [agentId, path]);
  return (
    <section className="file-view" aria-label={path} style={{ overflow: "auto", padding: 16 }}>
      <button type="button" className="btn small" onClick={onClose}>
        Close
      </button>
      <pre>{text}</pre>
    </section>
  );
}
