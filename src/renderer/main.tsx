import { createRoot } from "react-dom/client";
import { makeQmDebug } from "../bridge/qm";
import { openLine } from "../shared/line";
import { Asks } from "./ui/Asks";
import { connect, qm } from "./ui/qm";
import "./ui/kit";

const line = openLine();
connect(line);
// For a developer at the page's console; the views import it.
Object.assign(window, { qm, qmDebug: makeQmDebug(line) });

createRoot(document.getElementById("root")!).render(
  <>
    <p className="note">Quillmoor has no views yet.</p>
    <Asks line={line} />
  </>,
);
