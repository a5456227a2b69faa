// Before any view: what these style of their own stands after it.
import "./ui/kit";

import { lazy, Suspense } from "react";
import { createRoot } from "react-dom/client";
import { makeQmDebug } from "../bridge/qm";
import { HOOK, openLine } from "../shared/line";
import { App } from "./shell/App";
import { Boundary, Outside } from "./shell/Boundary";
import { installCleanCopy } from "./shell/cleanCopy";
import { watchLongTasks } from "./shell/longTasks";
import { refuseStrayFiles } from "./shell/strayFiles";
import { VIEWS } from "./shell/views";
import { fillBlocks } from "./text/markdown/blocks";
import { Asks } from "./ui/Asks";
import { watchDevice } from "./ui/device";
import { watchHints } from "./ui/hints";
import { connect, qm } from "./ui/qm";

/** The notes have the same page in a small window of their own. */
const NotesApp = lazy(async () => ({ default: (await import("./notes/NotesApp")).NotesApp }));

installCleanCopy();
refuseStrayFiles();
watchDevice();
watchHints();
fillBlocks(VIEWS.map(({ blocks = {} }) => blocks));
const root = createRoot(document.getElementById("root")!);

if (HOOK in globalThis) {
  const line = openLine();
  connect(line);
  // For a developer at the page's console; the views import it.
  Object.assign(window, { qm, qmDebug: makeQmDebug(line) });
  void watchLongTasks();
  root.render(
    <Boundary>
      {location.hash === "#notes" ? (
        <Suspense>
          <NotesApp />
        </Suspense>
      ) : (
        <App />
      )}
      <Asks line={line} />
    </Boundary>,
  );
} else root.render(<Outside />);
