// Tells the office what its tanks, parcels and shelves show.
import { accountColor } from "../../shared/accounts";
import type { AccountLimits } from "../../shared/events";
import { banks, claudeWindows } from "../../shared/limitWindows";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { useProjects } from "../state/projects";
import { qm } from "../ui/qm";
import type { OfficeWorld } from "../world/OfficeWorld";

type Stop = () => void;

function sendParcels(office: OfficeWorld): Stop {
  return qm.onAgentEvent((event) => {
    if (event.type === "activity" && event.sent) office.life.parcels.deliver(event.agentId, event.sent);
  });
}

/** One bank of tanks for each program that can be used. */
function fillTanks(office: OfficeWorld): Stop {
  let limits: AccountLimits = { fiveHour: null, sevenDay: null };
  const fill = () => {
    const { providers = [], prefs } = useProjects.getState();
    const ready = providers.filter(({ detection }) => detection.state === "ready").map(({ id }) => id);
    const filled = banks(claudeWindows(limits), ready.length ? ready : [DEFAULT_PROVIDER]);
    const colored = (id: string) => accountColor(prefs?.accounts ?? [], id);
    office.life.plant.setBanks(
      filled.map((bank) => ({ ...bank, logins: bank.logins.map((login) => ({ ...login, color: colored(login.id) })) })),
    );
  };
  const take = (reading: AccountLimits) => {
    limits = reading;
    fill();
  };
  fill();
  qm.getUsage().then(
    (reading) => {
      // A push was quicker, and is newer.
      if (!limits.fiveHour && !limits.sevenDay) take(reading);
    },
    () => {},
  );
  const stops = [
    qm.onUsage(take),
    useProjects.subscribe((now, before) => {
      if (now.providers !== before.providers || now.prefs?.accounts !== before.prefs?.accounts) fill();
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

export function tellOffice(office: OfficeWorld): Stop {
  const stops = [sendParcels(office), fillTanks(office)];
  return () => {
    for (const stop of stops) stop();
  };
}
