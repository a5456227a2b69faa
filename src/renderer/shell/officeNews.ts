// Tells the office what its tanks, parcels and shelves show.
import { accountColor } from "../../shared/accounts";
import { banks, claudeWindows } from "../../shared/limitWindows";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { MINUTE } from "../../shared/times";
import { useTeam } from "../state/agents";
import { useLimits } from "../state/limits";
import { open, openNow } from "../state/open";
import { settingNow, usePrefs } from "../state/preferences";
import { useProviders } from "../state/providers";
import { keep, recallSlots } from "../ui/memory";
import { qm } from "../ui/qm";
import { together } from "../ui/together";
import { freshItems } from "../world/library/shelves";
import type { Server } from "../world/library/wallMarks";
import type { OfficeWorld } from "../world/OfficeWorld";

type Stop = () => void;

/**
 * How often `whileSeen` checks whether it should ask; asking itself is rarer.
 */
const LOOK_MS = 1_000;
/** When each item of the library was first seen. */
const SEEN = "qm.librarySeen";

/**
 * Activity events without `sent` bring no parcel.
 */
function sendParcels(office: OfficeWorld): Stop {
  return qm.onAgentEvent((event) => {
    if (event.type === "activity" && event.sent) office.life.parcels.deliver(event.agentId, event.sent);
  });
}

/** One bank of tanks for each program that can be used. */
function fillTanks(office: OfficeWorld): Stop {
  // Works everything out anew from the stores. Single windows win over the tightest reading, which
  // serves only while there are none; with no program ready, the default provider still gets its
  // bank.
  const fill = () => {
    const providers = useProviders.getState() ?? [];
    const { windows, tightest } = useLimits.getState();
    const ready = providers.filter(({ detection }) => detection.state === "ready").map(({ id }) => id);
    const left = windows.length ? windows : claudeWindows(tightest);
    const filled = banks(left, ready.length ? ready : [DEFAULT_PROVIDER], Date.now());
    const colored = (id: string) => accountColor(settingNow("accounts"), id);
    office.life.plant.setBanks(
      filled.map((bank) => ({ ...bank, logins: bank.logins.map((login) => ({ ...login, color: colored(login.id) })) })),
    );
  };
  fill();
  return together(
    useLimits.subscribe((now, before) => {
      // Compared by reference: other changes in the limits' store don't refill the tanks.
      if (now.windows !== before.windows || now.tightest !== before.tightest) fill();
    }),
    useProviders.subscribe(fill),
    usePrefs.subscribe((now, before) => {
      if (now?.accounts !== before?.accounts) fill();
    }),
  );
}

/**
 * Both in milliseconds: `first` is the wait before the first question, `every` the wait between
 * two.
 */
interface Often {
  first?: number;
  every: number;
}

/** Asks only while the office is seen, and soon when `again` is called. Where `ask` gives null there is nobody to ask yet. */
function whileSeen(office: OfficeWorld, ask: () => Promise<void> | null, { first = 0, every }: Often) {
  // While the office is unseen `due` simply passes, so the question comes within about a second of
  // its being seen again.
  let due = performance.now() + first;
  const timer = setInterval(() => {
    if (performance.now() < due || !office.seen) return;
    const asked = ask();
    if (!asked) return;
    // Counted from the start of the question, so one that fails also waits the full time. A null
    // from `ask` returns before this and is tried again at the next tick.
    due = performance.now() + every;
    // The office goes on with what it knows.
    asked.catch(() => {});
  }, LOOK_MS);
  return {
    again() {
      // Makes the question overdue; the next tick asks, provided the office is seen.
      due = 0;
    },
    stop: () => clearInterval(timer),
  };
}

/**
 * Null means that nothing was ever noted, which `freshItems` gets in place of an empty record.
 */
function seenBefore(): Record<string, number> | null {
  const seen = recallSlots<number>(SEEN);
  return Object.keys(seen).length > 0 ? seen : null;
}

function fillShelves(office: OfficeWorld): Stop {
  const { library } = office.life;
  const load = async () => {
    // Both answers are needed: if one fails, the shelves and the noted times stay as they are.
    const [{ items }, uses] = await Promise.all([qm.library.list(), qm.library.usage30()]);
    const ids = items.map(({ id }) => id);
    const { seen, fresh } = freshItems(ids, seenBefore(), Date.now());
    keep(SEEN, JSON.stringify(seen));
    library.stock(items, new Map(uses.map(({ id, used }) => [id, used])), fresh);
  };
  const shelves = whileSeen(office, load, { every: 5 * MINUTE });
  const stops = [
    shelves.stop,
    qm.onLibrarySizes(shelves.again),
    qm.onLibraryUse((agentId, how, item) => library.used(agentId, how, item)),
  ];
  // The tap opens the library's view; the three stops below end the polling and both
  // subscriptions.
  library.onTap = () => open("library");
  return () => {
    for (const stop of stops) stop();
  };
}

/** To list its tools an agent's program starts, and with it all its servers. What was found outlives the office's picture. */
const found = { servers: [] as Server[], at: Number.NEGATIVE_INFINITY, show: (_servers: Server[]) => {} };

async function listServers(agentId: string): Promise<void> {
  // Noted before the answer comes, so an office made meanwhile, or after a failure, doesn't start
  // the servers again right away.
  found.at = performance.now();
  const { mcp } = await qm.listTools(agentId);
  found.servers = mcp.map(({ name, health }) => ({ name, health }));
  // `show` is looked up after the wait: if the office was replaced in between, the new one gets
  // the servers.
  found.show(found.servers);
}

function plugServers(office: OfficeWorld): Stop {
  // Takes the first agent that is online. With none online, or with the library open, it gives
  // null and is asked again a second later.
  const look = () => {
    const agent = useTeam.getState().all.find(({ online }) => online);
    return agent && !openNow("library") ? listServers(agent.id) : null;
  };
  // Replaces the former office's `show`, then hands over what is already known, which is an empty
  // list before the first listing.
  found.show = (servers) => office.life.library.connected(servers);
  found.show(found.servers);
  const every = 15 * MINUTE;
  // The 15 minutes run on across offices: after a listing 14 minutes ago the first wait is 1
  // minute. After one 20 minutes ago, or none at all (`at` is minus infinity), it is 5 seconds.
  return whileSeen(office, look, { first: Math.max(5_000, found.at + every - performance.now()), every }).stop;
}

export function tellOffice(office: OfficeWorld): Stop {
  // The four feeds don't depend on each other; the one stop returned ends them all.
  return together(sendParcels(office), fillTanks(office), fillShelves(office), plugServers(office));
}
