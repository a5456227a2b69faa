import { createRoot } from "react-dom/client";

createRoot(document.getElementById("root")!).render(<p>Quillmoor has no views yet.</p>);
