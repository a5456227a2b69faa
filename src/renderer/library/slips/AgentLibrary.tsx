/*
 * Draws an agent's library tab: two halves, what the agent was given and the steps it took, under
 * one sentence of counts. A single list of uses, fetched by the agent's id, feeds all of it: the
 * told half reads the list directly, while the steps come from the timeline built from it. With
 * the library switched off, or with no uses yet, a notice takes the place of both halves.
 */
import { useCallback, useMemo, useState } from "react";
import type { ListedAgent } from "../../../shared/agents";
import type { LibraryUse } from "../../../shared/library/uses";
import { counted } from "../../../shared/words";
import { PixelIcon, type PixelIconName } from "../../pixel/PixelIcon";
import { open } from "../../state/open";
import { useSetting } from "../../state/preferences";
import { Segments } from "../../ui/Controls";
import { clockLabel } from "../../ui/days";
import { TabPage } from "../../ui/TabPage";
import { LibraryOff } from "../LibraryOff";
import { ABOUT } from "./about";
import { tokensOf } from "./slipWords";
import { pointedAt, type Step, summaryOf, timeline, toldIn } from "./timeline";
import { useItemNames, useLibraryUses } from "./uses";
import "./slips.css";

/**
 * Keyed by the tones of a step, so a new tone won't compile until it has an icon. Two tones share
 * the tag; the row's data-tone is what still tells them apart.
 */
const ICON: Record<Step["tone"], PixelIconName> = { told: "flag", point: "tag", read: "book", mute: "tag" };
/**
 * One shared empty list. A fresh [] at each render would count as a change and make the timeline
 * be built again.
 */
const NONE: readonly LibraryUse[] = [];

/** What the library told an agent, beside what the agent did about it. */
export function AgentLibrary({ agent: { id, name: agentName } }: { agent: ListedAgent }) {
  // All hooks stand above the early returns, since React needs them called in the same order at
  // every render.
  const enabled = useSetting("libraryEnabled");
  const uses = useLibraryUses(id) ?? NONE;
  const items = useItemNames();
  // An item without a known name goes by its id. The function stays the same until the names
  // change, because the memo below depends on it.
  const nameOf = useCallback((item: string) => items.get(item)?.name ?? item, [items]);
  const steps = useMemo(() => timeline(uses, nameOf), [uses, nameOf]);
  if (!enabled) return <LibraryOff onOpenSettings={() => open("settings")} />;
  if (uses.length === 0) {
    return (
      <TabPage title="Library" about={ABOUT}>
        <p className="faint">
          The library has done nothing for {agentName} yet. It starts with the opening text its playbook gives, then
          points at items as messages match.
        </p>
      </TabPage>
    );
  }
  // These count items, not events: pointing at one item three times adds one, and a read of an
  // item that was never pointed at isn't counted.
  const { told, pointed, read } = summaryOf(uses);
  return (
    <TabPage title="Library" about={ABOUT}>
      <p>
        Told <b>{told}</b> {told === 1 ? "rule" : "rules"}, pointed at <b>{pointed}</b>{" "}
        {pointed === 1 ? "item" : "items"}, and {agentName} read <b>{read}</b> of them.
      </p>
      <div className="agent-library">
        <Told uses={uses} nameOf={nameOf} />
        <Done steps={steps} />
      </div>
    </TabPage>
  );
}

function Told({ uses, nameOf }: { uses: readonly LibraryUse[]; nameOf(id: string): string }) {
  // The last start in the list wins, and its launch also picks the items marked "every time". The
  // pointed items are taken from all uses, so an id can stand in both lists; the prefix in their
  // key keeps the two apart.
  const start = uses.findLast(({ how }) => how === "started");
  return (
    <section aria-label="What it was told">
      <h4>What it was told</h4>
      {start && (
        <>
          <p className="faint">
            when it started at {clockLabel(start.t)} · about {tokensOf(start.words)} tokens
          </p>
          <div className="paper">
            <pre>{start.words}</pre>
          </div>
        </>
      )}
      <ul className="told-items">
        {toldIn(uses, start?.launch).map((id) => (
          <li key={id}>
            <b>{nameOf(id)}</b> <span className="faint">every time</span>
          </li>
        ))}
        {pointedAt(uses).map((id) => (
          <li key={`pointed ${id}`}>
            <b>{nameOf(id)}</b> <span className="faint">pointed at</span>
          </li>
        ))}
      </ul>
    </section>
  );
}

function Done({ steps }: { steps: readonly Step[] }) {
  const [order, setOrder] = useState<"newest" | "oldest">("newest");
  // Reversing works in place, so it is done on a copy: the steps are memoized by the parent, and
  // turning them around there would flip the order again at a later render.
  const shown = order === "newest" ? [...steps].reverse() : steps;
  return (
    <section aria-label="What it did">
      <h4>What it did</h4>
      <div className="across order">
        <Segments<"newest" | "oldest">
          label="Order"
          value={order}
          choices={[
            { value: "newest", label: "Newest" },
            { value: "oldest", label: "Oldest" },
          ]}
          onChange={setOrder}
        />
        <span className="faint">{counted(steps.length, "event")}</span>
      </div>
      <ol className="library-steps">
        {shown.map(({ t, tone, title, note }) => (
          <li className="spaced" key={`${t} ${title}`} data-tone={tone}>
            <PixelIcon name={ICON[tone]} />
            <time className="faint num">{clockLabel(t)}</time>
            <span>
              <b>{title}</b>
              <small className="own-line">{note}</small>
            </span>
          </li>
        ))}
      </ol>
    </section>
  );
}
