import { type RefObject, useCallback, useEffect, useLayoutEffect, useState } from "react";
import { create } from "zustand";
import { type CardLayout, cardLayout, cardMaxHeight, type OverlayForm } from "../profile/cardPlace";
import { useCurrent } from "../state/agents";
import { useAsk } from "../state/attention";
import { close, useOpen } from "../state/open";
import { startClock, whileShown } from "../ui/clock";
import { late } from "../ui/late";
import { onResize } from "../ui/together";
import type { OfficeWorld } from "../world/OfficeWorld";

const ProfileCard = late(() => import("../profile/ProfileCard").then((file) => file.ProfileCard));

/** The office has no room for the profile card: it stands in the side panel. */
const useDocked = create<{ docked: boolean }>(() => ({ docked: false }));

const EVERY_MS = 500;
/** A window without room for the docked card above what its agent asks. */
const TOO_LOW = "(height < 600px)";

const closeCard = () => close("card");

/** Known at once where it is `needed`; to ask for that has the whole page laid out, so else it is told with the next picture. */
function useSize(element: RefObject<HTMLElement | null>, needed: boolean) {
  const [size, setSize] = useState({ w: 0, h: 0 });
  const measure = useCallback(() => {
    const { clientWidth: w, clientHeight: h } = element.current!;
    setSize((old) => (old.w === w && old.h === h ? old : { w, h }));
  }, [element]);
  useLayoutEffect(() => onResize(measure, element.current!), [element, measure]);
  useLayoutEffect(() => {
    if (needed) measure();
  }, [needed, measure]);
  return size;
}

interface StageCardProps {
  office: OfficeWorld | null;
  stage: RefObject<HTMLElement | null>;
  noOffice: boolean;
  /** What the terminals cover. */
  drawerH: number;
}

/** The selected agent's profile card, beside its figure. */
export function StageCard({ office, stage, noOffice, drawerH }: StageCardProps) {
  const agent = useCurrent();
  const opened = useOpen("card");
  const { w, h } = useSize(stage, opened !== undefined);
  const [prefer, setPrefer] = useState<OverlayForm>();
  const [agentX, setAgentX] = useState(0);
  const id = opened && agent?.id;

  useLayoutEffect(() => {
    if (!office || !id) return;
    const look = () => {
      const place = office.screenPosOf(id);
      if (place) setAgentX(place.x);
    };
    look();
    return startClock(look, whileShown, EVERY_MS);
  }, [office, id]);
  const nobody = !agent;
  useEffect(() => {
    if (noOffice || nobody) closeCard();
  }, [noOffice, nobody]);

  const { mode, side }: CardLayout = cardLayout({ w, h: h - drawerH, agentX, panel: noOffice, prefer });
  useLayoutEffect(() => useDocked.setState({ docked: mode === "panel" }), [mode]);
  if (!opened || !agent || mode === "panel") return null;
  return (
    <div className={`stage-card ${side}`} style={{ maxHeight: cardMaxHeight({ stageH: h, side, drawerH }) }}>
      <ProfileCard
        key={opened.n}
        agent={agent}
        variant={mode}
        onClose={closeCard}
        onSize={() => setPrefer(mode === "full" ? "compact" : "full")}
      />
    </div>
  );
}

/** The same card where the office has no room for it. */
export function DockedCard() {
  const agent = useCurrent();
  const opened = useOpen("card");
  const docked = useDocked((place) => place.docked);
  const id = agent?.id;
  const ask = useAsk(id);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another agent may ask the same
  useEffect(() => {
    if (ask && matchMedia(TOO_LOW).matches) closeCard();
  }, [ask, id]);
  if (!opened || !agent || !docked) return null;
  return (
    <div className="docked-card" data-asks={ask && ""}>
      <ProfileCard key={opened.n} agent={agent} variant="docked" onClose={closeCard} />
    </div>
  );
}
