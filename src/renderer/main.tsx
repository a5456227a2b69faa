import { createRoot } from "react-dom/client";
import { openLine } from "../shared/line";
import { Asks } from "./ui/Asks";
import { connect } from "./ui/qm";
import "./ui/kit";

const line = openLine();
connect(line);

createRoot(document.getElementById("root")!).render(
  <>
    <p className="note">Quillmoor has no views yet.</p>
    <Asks line={line} />
  </>,
);
