// What the library window knows, from when it opens until it closes.
import { create } from "zustand";
import type { ListedItem } from "../../shared/library/items";
import type { SkillCandidate, SkillPlaces } from "../../shared/library/skills";
import { type Holder, type ItemUsage, isUse, type UsesByProgram } from "../../shared/library/uses";
import { createBatcher } from "../ui/batch";
import { startClock, whileShown } from "../ui/clock";
import { oneAtATime } from "../ui/oneAtATime";
import { qm } from "../ui/qm";
import { run, toast } from "../ui/toasts";
import { together } from "../ui/together";

interface Known {
  items: readonly ListedItem[];
  /** The items were told once. */
  listed: boolean;
  /** How often each item was ever used; none is there for one that never was. */
  usage: ReadonlyMap<string, UsesByProgram>;
  /** The same of the last 30 days. */
  usage30: ReadonlyMap<string, ItemUsage>;
  places?: SkillPlaces;
  /** Skills on this computer, those that the library holds included. */
  found: readonly SkillCandidate[];
  /** The project's agents that took the opening text. */
  holders: readonly Holder[];
  /** The project's agents whose library plugin never reached the app. */
  silent: readonly { id: string; name: string }[];
  /** A change is being made: nothing else is to begin. */
  busy: boolean;
  /** Items that an agent used a moment ago. */
  live: ReadonlySet<string>;
}

const nothing = (): Known => ({
  items: [],
  listed: false,
  usage: new Map(),
  usage30: new Map(),
  found: [],
  holders: [],
  silent: [],
  busy: false,
  live: new Set(),
});

export const useLibrary = create<Known>(nothing);

const SILENT_MS = 15_000;
const LIVE_MS = 2400;
/** Skills are measured, and agents use them, many at a time. */
const BURST_MS = 300;

/** One look into the library, with the project that was open then. */
interface Visit {
  folder?: string;
}
let visit: Visit | undefined;

const byId = <One extends { id: string }>(all: readonly One[]) => new Map(all.map((one) => [one.id, one]));

/** Asks for a part of it. What comes after the window closed, or went to another project, is dropped. */
function asking<Answer>(
  ask: (folder?: string) => Promise<Answer>,
  take: (answer: Answer) => Partial<Known>,
  onFailure: (error: unknown) => Partial<Known> | undefined,
): () => Promise<void> {
  return oneAtATime(async () => {
    const asked = visit;
    if (!asked) return;
    const told = await ask(asked.folder).then(take, (error) => (asked === visit ? onFailure(error) : undefined));
    if (asked === visit && told) useLibrary.setState(told);
  });
}

const told = (error: unknown) => void toast(error);

export const loadPlaces = asking(qm.library.places, (places) => ({ places }), told);
const loadUsage = asking(qm.library.usage30, (uses) => ({ usage30: byId(uses) }), told);
export const loadFound = asking(
  qm.library.sources,
  (found) => ({ found }),
  () => ({ found: [] }),
);
export const loadHolders = asking(
  async (folder) => (folder ? qm.library.holders(folder) : []),
  (holders) => ({ holders }),
  () => ({ holders: [] }),
);
const loadSilent = asking(
  async (folder) => (folder ? qm.library.silent(folder) : []),
  (silent) => ({ silent }),
  () => ({ silent: [] }),
);
const list = asking(
  qm.library.list,
  ({ items, usage }) => ({ items, usage: byId(usage), listed: true }),
  (error) => (useLibrary.getState().listed ? undefined : told(error)),
);

/** Lists the items again, and asks for what goes by them. */
export async function loadItems(): Promise<void> {
  const { items, places } = useLibrary.getState();
  await list();
  // Those don't wait for a list that never came.
  if (places && useLibrary.getState().items === items) return;
  void loadPlaces();
  void loadUsage();
}

/** After a change of what the library holds. */
export async function loadAll(): Promise<void> {
  await loadItems();
  void loadFound();
}

/** Makes a change that the views wait for; why it failed is told. */
export async function step(change: () => Promise<unknown>): Promise<void> {
  useLibrary.setState({ busy: true });
  await run(change);
  await loadPlaces();
  useLibrary.setState({ busy: false });
}

function markLive(id: string): void {
  const { live } = useLibrary.getState();
  if (live.has(id)) return;
  useLibrary.setState({ live: new Set(live).add(id) });
  setTimeout(() => {
    const { live } = useLibrary.getState();
    useLibrary.setState({ live: new Set([...live].filter((one) => one !== id)) });
  }, LIVE_MS);
}

/** Loads everything and hears what changes it; what it returns stops that and forgets it. */
export function startLibrary(folder: string | undefined): () => void {
  visit = { folder };
  const all = () => {
    for (const load of [loadItems, loadFound, loadHolders, loadSilent]) void load();
  };
  all();
  const changes = createBatcher<void>(BURST_MS, () => void loadItems());
  const uses = createBatcher<boolean>(BURST_MS, (used) => {
    void loadHolders();
    if (used.includes(true)) void loadUsage();
  });
  return together(
    startClock(() => void loadSilent(), whileShown, SILENT_MS),
    changes.stop,
    uses.stop,
    qm.onLibrarySizes(() => changes.later()),
    qm.onLibraryUse((_agent, how, id) => {
      uses.later(isUse(how));
      if (isUse(how)) markLive(id);
    }),
    qm.onAgents(() => void loadHolders()),
    qm.onReconnected(all),
    () => {
      visit = undefined;
      useLibrary.setState(nothing(), true);
    },
  );
}
