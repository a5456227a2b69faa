import { useEffect, useLayoutEffect, useState } from "react";
import { useShallow } from "zustand/react/shallow";
import { useAgentsHere, useCurrent, useTeam } from "../state/agents";
import { peekBars, useLayout, useNarrow, widestPanel } from "../state/layout";
import { useOpen } from "../state/open";
import { usePrefs } from "../state/preferences";
import { useInLobby, useProjects } from "../state/projects";
import { useProviders } from "../state/providers";
import { AskContext } from "../ui/AskContext";
import { Spinner } from "../ui/Controls";
import { late, loadLateViews } from "../ui/late";
import { useConfirm } from "../ui/Modal";
import { Toasts } from "../ui/Toasts";
import { listen } from "../ui/together";
import { Dialogs } from "./Dialogs";
import { Each } from "./Each";
import { Header } from "./Header";
import { peekAtEdge } from "./peek";
import { Rail } from "./Rail";
import { SaidWaits } from "./SaidWaits";
import { SidePanel } from "./SidePanel";
import { Stage } from "./Stage";
import { startWindow } from "./start";
import { listenForKeys } from "./windowKeys";
import "./shell.css";
import "./aside.css";
import "./agents.css";
import "./notices.css";

function useWindowWidth(): number {
  const [width, setWidth] = useState(innerWidth);
  useEffect(() => {
    const onResize = () => setWidth(innerWidth);
    return listen(window, "resize", onResize);
  }, []);
  return width;
}

/** When the page never rests before that, its late views begin to load all the same. */
const LATE_VIEWS_MS = 500;

/** Most starts have none. */
const FirstSteps = late(() => import("./FirstSteps").then((file) => file.FirstSteps));

type Beginning = "starting" | "setup" | undefined;

/** What stands before the window: nothing can be done in it without a program, and the first time without a setup. */
function useBeginning(): Beginning {
  const prefs = usePrefs();
  const hasProjects = useProjects((projects) => projects !== undefined);
  const providers = useProviders();
  const loaded = useTeam((team) => team.loaded);
  const nobody = useTeam((team) => team.all.length === 0);
  const again = useOpen("setup") !== undefined;
  // Whatever is opened belongs to a project: until that is known a key would do nothing.
  if (!prefs || !hasProjects) return "starting";
  if (!providers || !loaded) return prefs.setup.done ? undefined : "starting";
  const ready = providers.some((one) => one.detection.state === "ready");
  return again || (nobody && (!prefs.setup.done || !ready)) ? "setup" : undefined;
}

function Main({ behind }: { behind: boolean }) {
  const width = useWindowWidth();
  const narrow = useNarrow();
  const nobody = useAgentsHere().length === 0;
  const { officeOff, panelOpen, drawer, panelW, grid, tiled, peek } = useLayout(
    useShallow(({ officeOff, panelOpen, drawer, panelW, grid, tiles, peek }) => ({
      officeOff,
      panelOpen,
      drawer,
      panelW,
      grid,
      tiled: tiles !== undefined,
      peek,
    })),
  );
  const current = useCurrent();
  const inLobby = useInLobby();
  const noOffice = officeOff && !nobody && !grid;
  const shown = noOffice || (tiled ? peek : narrow ? drawer || nobody : panelOpen);
  const widest = widestPanel(width, narrow);
  // Code takes nearly all of a small window: too little is left of the office to steer it.
  const reading = useLayout(({ view }) => view === "code") && current !== undefined;
  const buried = reading && narrow && shown && !noOffice && panelW === undefined;
  const covered = narrow && shown && !noOffice && !tiled ? Math.min(panelW ?? 560, widest) : 0;
  return (
    <>
      <Header panel={shown} panelStays={noOffice || (narrow && nobody)} />
      <Each of="Notice" />
      <main
        className={buried ? "buried" : undefined}
        inert={inLobby}
        style={{ "--covered": `${covered}px` } as React.CSSProperties}
      >
        {noOffice && <Rail />}
        <Stage noOffice={noOffice} behind={behind} windowWidth={width} inPanel={shown ? current?.id : undefined} />
        <Each of="Beside" />
        <SidePanel
          shown={shown}
          form={noOffice ? "solo" : narrow ? "drawer" : "column"}
          width={panelW && Math.min(panelW, widest)}
        />
      </main>
      <Each of="Bottom" />
    </>
  );
}

/** The main window. */
export function App() {
  const [ask, question] = useConfirm();
  const beginning = useBeginning();
  const barsOff = useLayout((layout) => layout.barsOff);
  const barsPeek = useLayout((layout) => layout.barsPeek);

  // Before anything is painted: it brings the layout back that the person left.
  useLayoutEffect(startWindow, []);
  useEffect(() => {
    if (beginning) return;
    // Where the start ends, for whoever measures it.
    performance.mark("usable");
    // The first picture is drawn before that.
    requestIdleCallback(() => void loadLateViews(), { timeout: LATE_VIEWS_MS });
    return listenForKeys();
  }, [beginning]);
  useEffect(() => {
    if (!barsOff) return;
    return peekAtEdge(peekBars);
  }, [barsOff]);

  return (
    <AskContext value={ask}>
      <div className={`app ${barsOff ? "bars-off" : ""} ${barsPeek ? "bars-peek" : ""}`}>
        <div className="stack window" inert={beginning !== undefined}>
          <Main behind={beginning !== undefined} />
        </div>
        {beginning === undefined && <Dialogs />}
        {beginning === "setup" && (
          <div className="setup-overlay">
            <FirstSteps />
          </div>
        )}
        {beginning === "starting" && (
          <div className="across starting" role="status" aria-label="Starting">
            <Spinner label="Starting" />
            Getting ready…
          </div>
        )}
        {question}
        <SaidWaits />
        <Toasts />
      </div>
    </AskContext>
  );
}
