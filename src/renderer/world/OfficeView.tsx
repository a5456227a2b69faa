import { useEffect, useRef, useState } from "react";
import "./office.css";
import { type OfficeHandlers, OfficeWorld } from "./OfficeWorld";
import type { Identity } from "./outside/signs";
import type { OfficeAgent } from "./state";

interface Props extends OfficeHandlers {
  agents: readonly OfficeAgent[];
  /** A click on a figure; a subagent's names its agent. */
  onSelect: (agentId: string) => void;
  /** Hands over the office once it stands, and null when it goes: for its view buttons, mail and drops. */
  onReady?: (office: OfficeWorld | null) => void;
  /** Off while something covers the office: then nothing is drawn. */
  shown?: boolean;
  life?: boolean;
  /** The page's pixels that something covers at the bottom. */
  inset?: number;
  workspace?: string | null;
  identity?: Identity;
}

/** The office, filling the element it stands in. */
export function OfficeView(props: Props) {
  const { agents, shown = true, life = true, inset = 0, workspace = null, identity } = props;
  const stage = useRef<HTMLDivElement>(null);
  const latest = useRef(props);
  latest.current = props;
  const [office, setOffice] = useState<OfficeWorld | null>(null);
  const [failed, setFailed] = useState(false);

  useEffect(() => {
    let gone = false;
    let made: OfficeWorld | null = null;
    const handlers: OfficeHandlers = { handbook: (id) => latest.current.handbook(id) };
    OfficeWorld.create(stage.current!, (id) => latest.current.onSelect(id), handlers).then(
      (world) => {
        if (gone) return world.destroy();
        made = world;
        setOffice(world);
        latest.current.onReady?.(world);
      },
      () => setFailed(true),
    );
    return () => {
      gone = true;
      if (!made) return;
      latest.current.onReady?.(null);
      setOffice(null);
      made.destroy();
    };
  }, []);

  useEffect(() => office?.setShown(shown), [office, shown]);
  useEffect(() => office?.setOfficeLife(life), [office, life]);
  useEffect(() => office?.setInset(inset), [office, inset]);
  useEffect(() => office?.setWorkspace(workspace, identity), [office, workspace, identity]);
  useEffect(() => office?.sync(agents), [office, agents]);

  return (
    <div ref={stage} className="office-stage">
      {failed && <p className="office-failed">The office can't be drawn on this machine.</p>}
    </div>
  );
}
