// Feeds the office: who is in it, what they do, and the mail that flies between them.
import type { ListedAgent, MailMessage } from "../../shared/agents";
import { agentsHere, setSelected, useTeam } from "../state/agents";
import { standingOf, useAttention } from "../state/attention";
import { type AgentState, type OfficeAgent, UNTOLD } from "../state/fold";
import { identityLine, useIdentity } from "../state/identity";
import { showPanel, showView } from "../state/layout";
import { onFlight, useMail } from "../state/mail";
import { settingNow, usePrefs } from "../state/preferences";
import { folderName, folderNow, useProjects } from "../state/projects";
import { useWorkflows } from "../state/workflows";
import { useWorld } from "../state/world";
import { toast } from "../ui/toasts";
import { together } from "../ui/together";
import type { OfficeWorld } from "../world/OfficeWorld";
import { tellOffice } from "./officeNews";
import { followReaders, useReaders } from "./readers";

/**
 * Stands in for an agent of which the world store holds nothing yet.
 */
const ABSENT: AgentState = { activity: "asleep", interns: new Map(), ...UNTOLD };

/** Its figure does what every list says of it. */
const shown = (id: string, state: AgentState): AgentState => ({ ...state, activity: standingOf(id).activity });

/**
 * Gathers one agent's picture from the stores as they are at this moment. It subscribes to
 * nothing: `feed` calls it again for each agent after a change.
 */
function officeAgent({ id, name, cloneOf }: ListedAgent, messages: MailMessage[]): OfficeAgent {
  const { world, stats } = useWorld.getState();
  const figures = stats.get(id);
  const readingName = useReaders.getState().get(id);
  // While `version` is falsy `tasksDone` stays undefined, which keeps "not known" apart from a
  // count of 0.
  const { byAgent, version } = useWorkflows.getState();
  const runs = byAgent.get(id) ?? [];
  return {
    id,
    name,
    selected: useTeam.getState().selected === id,
    tasksDone: version ? runs.filter(({ status }) => status === "done").length : undefined,
    taskOpen: runs.some(({ status }) => status === "open"),
    contextPct: figures?.contextPct ?? null,
    state: shown(id, world.get(id) ?? ABSENT),
    inbox: messages.filter((message) => message.toId === id && message.status === "queued").length,
    cloneOf,
    linesChanged: (figures?.linesAdded ?? 0) + (figures?.linesRemoved ?? 0),
    reading: readingName !== undefined,
    readingName,
  };
}

function feed(office: OfficeWorld): () => void {
  // The folder of the last sync. `sync` tells the office whether it has changed since; the first
  // sync normally says no, as the floor was read just before.
  let floor = folderNow();
  const sync = () => {
    const { messages } = useMail.getState();
    const before = floor;
    floor = folderNow();
    const here = agentsHere().map((agent) => officeAgent(agent, messages));
    office.sync(here, floor !== before);
  };
  const settings = () => {
    const folder = folderNow();
    office.setWorkspace(folder && folderName(folder), identityLine() ?? undefined);
    office.setOfficeLife(settingNow("officeLife"));
  };

  // Several stores change in one turn: the office hears of it once.
  let asked = false;
  // Five changes in one turn lead to a single `sync`. `asked` is cleared before it runs, so a
  // change that comes during the sync asks for another instead of being lost.
  const later = () => {
    if (asked) return;
    asked = true;
    queueMicrotask(() => {
      asked = false;
      sync();
    });
  };
  // Both run once by hand, because the subscriptions below only tell of later changes.
  settings();
  sync();
  return together(
    useWorld.subscribe(later),
    useTeam.subscribe(later),
    useMail.subscribe(later),
    useWorkflows.subscribe(later),
    useAttention.subscribe(later),
    useReaders.subscribe(later),
    followReaders(),
    tellOffice(office),
    onFlight((from, to) => (to === null ? office.sendMailToDoor(from) : office.sendMail(from, to))),
    useProjects.subscribe(() => {
      // The workspace's name is set at once; the agents follow in the microtask, so the office has
      // the new name before the new folder's figures.
      settings();
      later();
    }),
    useIdentity.subscribe(settings),
    usePrefs.subscribe(settings),
  );
}

/** Opens the office on its element; `ready` gets it once it is drawn, and null when it goes. */
export function openOffice(
  stage: HTMLElement,
  onSelect: (agentId: string) => void,
  ready: (office: OfficeWorld | null) => void,
): () => void {
  // Does nothing until an office has been made, so closing during the load is harmless.
  let stop = () => {};
  // Set for good by the closer that is returned. `forgotten` leaves it alone, which is how a
  // rebuild differs from an end.
  let gone = false;

  /** The book on an agent's desk is its work. */
  const handbook = (agentId: string) => {
    setSelected(agentId);
    showPanel();
    showView("code", { tab: "changes" });
  };

  // The holder gets null before the office is destroyed, so it can let go of it first. `stop` is
  // then emptied, and a second close can't destroy the same office twice.
  const close = () => {
    ready(null);
    stop();
    stop = () => {};
  };

  // The office's renderer is large: the rest of the window doesn't wait for it.
  const make = () =>
    import("../world/OfficeWorld")
      .then(({ OfficeWorld }) => (gone ? null : OfficeWorld.create(stage, onSelect, { handbook, forgotten })))
      .then((office) => {
        // The stage may have been closed while the office was being created: it is destroyed
        // unused and `ready` never hears of it. If it was closed before creation began, there is
        // only null here and nothing to destroy.
        if (!office || gone) return office?.destroy();
        const unfeed = feed(office);
        ready(office);
        // The feed ends first, so no change of a store reaches an office that is already
        // destroyed.
        stop = () => {
          unfeed();
          office.destroy();
        };
      })
      .catch((error) => {
        // Catches a failed import, a failed creation and errors thrown while feeding or handing
        // over the office.
        console.error(error);
        toast("The office can't be drawn here; everything else works.");
      });
  // Takes down the present office and makes another on the same stage, with the same callbacks;
  // the holder sees null and then the new one.
  const forgotten = () => {
    close();
    if (!gone) void make();
  };
  void make();

  // `gone` is set before closing, so neither a load under way nor a call of `forgotten` during the
  // close brings the office back.
  return () => {
    gone = true;
    close();
  };
}
