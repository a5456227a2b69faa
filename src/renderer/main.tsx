// Before any view: what these style of their own stands after it.
import "./ui/kit";
// Before all other code: what it asks for comes while that runs.
import "./connection";

import { lazy, Suspense } from "react";
import { createRoot } from "react-dom/client";
import { makeQmDebug } from "../bridge/qm";
import { isNotes, line, told } from "./connection";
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
import { tellPastes } from "./ui/pastes";
import { qm } from "./ui/qm";

/** The notes have the same page in a small window of their own. */
const NotesApp = lazy(async () => ({ default: (await import("./notes/NotesApp")).NotesApp }));

installCleanCopy();
refuseStrayFiles();
watchDevice();
watchHints();
fillBlocks(VIEWS.map(({ blocks = {} }) => blocks));
const root = createRoot(document.getElementById("root")!);

if (line) {
  // For a developer at the page's console; the views import it.
  Object.assign(window, { qm, qmDebug: makeQmDebug(line) });
  void watchLongTasks();
  tellPastes();
  const page = (
    <Boundary>
      {isNotes ? (
        <Suspense>
          <NotesApp />
        </Suspense>
      ) : (
        <App />
      )}
      <Asks line={line} />
    </Boundary>
  );
  void told.then(() => root.render(page));
} else root.render(<Outside />);
