/*
 * Shows which skills were used in the last 30 days, by whom and in which projects, and what the
 * unused ones cost at the start of a session. Everything is derived on each render from the
 * library store: `splitUsage` parts the skills into used and unused, and the sums, the dust, the
 * projects and the readers follow from those two lists and the usage map. The left column lists
 * the skills, the right one projects and agents. The buttons call the skill actions, and the page
 * draws anew when the store changes.
 */
import { useMemo } from "react";
import { grouped } from "../../../shared/amounts";
import { ago } from "../../../shared/times";
import { counted } from "../../../shared/words";
import { useFolder } from "../../state/projects";
import { QuietButton, SmallButton } from "../../ui/Controls";
import { askToRemove } from "../item/RemoveCallout";
import { useLibrary } from "../known";
import { spineColour } from "../libraryShelf";
import { useEffectiveRules } from "../playbook/PlaybookSection";
import { Heads } from "../skills/SkillBits";
import { clearDust, switchClaude } from "../skills/skillActions";
import {
  byProject,
  byReader,
  CLAUDES_OWN,
  costOf,
  dustOf,
  METER_CELLS,
  meterCells,
  SKILL_BUDGET,
  type SkillUse,
  splitUsage,
} from "./libraryUsage";
import { Dust, Times, UsageGroup, UsageLine } from "./UsageBits";

/**
 * Takes whole tokens and groups the digits, for the header and the title of the unused group.
 */
const tokens = (count: number): string => `${grouped(count)} tok`;

/** Which skills agents used in 30 days, and what the others cost. */
export function SkillUsage() {
  const items = useLibrary((known) => known.items);
  const usage = useLibrary((known) => known.usage30);
  const places = useLibrary((known) => known.places);
  const busy = useLibrary((known) => known.busy);
  const rules = useEffectiveRules(useFolder());
  // The ids of rules that are not off. `dustOf` gets them beside the unused skills, as what a rule
  // names is not judged by its use alone.
  const named = useMemo(() => new Set(rules.filter(({ mode }) => mode !== "off").map(({ id }) => id)), [rules]);
  // Comes after the hooks, which have to run on every render, and before `splitUsage` and
  // `byProject`, which both need the places.
  if (!places) return null;

  const { used, unused } = splitUsage(items, usage, places);
  const dust = dustOf(unused, named);
  // The first skill's count is the full width of the bars, and a skill's place in the list is its
  // rank, so both rely on `splitUsage` putting the most used first. The 1 stands in when the list
  // is empty.
  const most = used[0]?.use?.used ?? 1;
  // Adds up the uses of all used skills: counts of 12, 5 and 1 make 18 loads.
  const loads = used.reduce((sum, { use }) => sum + (use?.used ?? 0), 0);
  // The cost is that of every skill, used or not, since a description takes its room before anyone
  // knows whether the skill will be needed.
  const cost = costOf([...used, ...unused]);
  // What all unused skills cost, for the words in the header. The meter and the dust box go by
  // `dust.saves` instead, which is what clearing would bring, so the two figures can differ.
  const idle = costOf(unused);
  // Built from the raw usage and not from the two lists, with the known projects to go by.
  const projects = byProject(usage.values(), places.projects);
  const readers = byReader(used);
  return (
    <div className="room-main usage-page" role="region" aria-label="Skills in the last 30 days">
      <header>
        <h3>Last 30 days</h3>
        <span className="faint">
          {counted(loads, "load")} · {used.length} of {used.length + unused.length} skills used
        </span>
        <span className="end">
          <span className="faint">
            {tokens(cost)} at the start of every Claude session
            {idle > 0 && `, ${grouped(idle)} from skills nobody used`}
          </span>
          <CostMeter tokens={cost} unused={dust.saves} />
        </span>
      </header>
      <div className="columns">
        <div>
          <UsageGroup label="Used in 30 days" title="Most used">
            {used.length === 0 && <p className="faint">No skill was loaded or read in the last 30 days.</p>}
            {used.map((skill, at) => (
              <Used key={skill.item.id} at={at} skill={skill} most={most} />
            ))}
          </UsageGroup>
          <UsageGroup
            label="Not used in 30 days"
            title={`Gathering dust · ${unused.length}${dust.saves > 0 ? ` · ${tokens(dust.saves)} every session` : ""}`}
          >
            {unused.length === 0 && <p className="faint">Every skill was used.</p>}
            {unused.map((skill) => (
              <Unused key={skill.item.id} skill={skill} busy={busy} />
            ))}
            {dust.ids.length > 0 && (
              <Dust
                count={dust.ids.length}
                gain={` and save ${grouped(dust.saves)} tokens at the start of every session.`}
                busy={busy}
                onClear={() => void clearDust(dust.ids)}
              />
            )}
          </UsageGroup>
        </div>
        <div>
          <UsageGroup label="Used in each project">
            {projects.length === 0 && <p className="faint">No skill was used in a project in the last 30 days.</p>}
            {projects.map(({ key, name, uses, top }) => (
              <UsageLine
                key={key}
                name={name}
                hint={key}
                about={top.join(" · ")}
                end={<Times n={uses} of={`${name} used`} />}
              />
            ))}
          </UsageGroup>
          <UsageGroup label="Who reached for what">
            {readers.length === 0 && <p className="faint">No agent used a skill in the last 30 days.</p>}
            {readers.map(({ id, name, skills }) => (
              <UsageLine
                key={id}
                head={<Heads who={[{ id, name }]} />}
                name={name}
                about={
                  <span className="spines">
                    {skills.map((item) => (
                      <i key={item.id} data-hint={item.name} style={{ background: spineColour(item.name) }} />
                    ))}
                  </span>
                }
                end={<span className="faint">{counted(skills.length, "skill")}</span>}
              />
            ))}
          </UsageGroup>
        </div>
      </div>
    </div>
  );
}

/**
 * One line of the used list. `at` counts from 0 and the rank from 1, and `UsageLine` marks rank 1
 * as the first. `most` has to be the same for all lines, or their bars could not be compared.
 */
function Used({ at, skill: { item, use }, most }: { at: number; skill: SkillUse; most: number }) {
  // The record of use is optional in the type, so each field has a fallback and the line can be
  // drawn without one.
  const { used = 0, last = 0, who = [], accounts = [] } = use ?? {};
  return (
    <UsageLine
      rank={at + 1}
      colour={spineColour(item.name)}
      name={item.name}
      about={
        <>
          <Heads who={who} />
          <span className="cut">
            last used {ago(last, Date.now())}
            {accounts.length > 0 && ` · ${accounts.join(", ")}`}
          </span>
        </>
      }
      bar={{ n: used, most }}
      end={<Times n={used} of={`${item.name} used`} />}
    />
  );
}

/**
 * One line of the unused list, with a dash for its rank. A skill can have a record of use and
 * still be here, when its last use lies further back than the 30 days. A skill that is Claude's
 * own gets a label in place of the switch, while Remove is there for both kinds.
 */
function Unused({ skill: { item, use, on, own }, busy }: { skill: SkillUse; busy: boolean }) {
  const { id, name } = item;
  // A missing record and a last use of 0 both read as "never used", so that 0 is not shown as a
  // date long ago.
  const last = use?.last ? `last used ${ago(use.last, Date.now())}` : "never used";
  // The cost is named only while the skill is on for Claude: on, with a description of 40 tokens,
  // reads "40 tok every session"; switched off, it reads "off for Claude".
  return (
    <UsageLine
      rank={null}
      colour={spineColour(item.name)}
      name={name}
      about={`${last} · ${on ? `${item.tokens.description} tok every session` : "off for Claude"}`}
      end={
        <>
          {own ? (
            <span className="faint" data-hint={CLAUDES_OWN}>
              Claude’s own
            </span>
          ) : (
            <SmallButton disabled={busy} onClick={() => void switchClaude(id, !on)}>
              {on ? "Turn off for Claude" : "Turn on for Claude"}
            </SmallButton>
          )}
          <QuietButton disabled={busy} onClick={() => askToRemove(id)}>
            Remove
          </QuietButton>
        </>
      }
    />
  );
}

/** What the skills take of the room that a session has for them. */
function CostMeter({ tokens, unused }: { tokens: number; unused: number }) {
  // Cells filled by the whole cost. Together with the next value it parts the row in three: if
  // this is 6 and `used` is 4, cells 0 to 3 are full, 4 and 5 are waste, and the rest stay empty.
  const full = meterCells(tokens);
  // Takes the unused share off before turning tokens into cells, so both borders are rounded in
  // the same way. `unused` is part of `tokens`, not an addition to it.
  const used = meterCells(tokens - unused);
  const wasted = unused > 0 ? `; ${unused} of it is skills nobody used in 30 days` : "";
  const hint = `About ${tokens} tokens of skill names and descriptions at the start of every Claude session, out of the roughly ${SKILL_BUDGET} Claude keeps for them${wasted}.`;
  return (
    <span className="cost-meter" data-hint={hint}>
      <span className="cells" aria-hidden="true">
        {Array.from({ length: METER_CELLS }, (_, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell has nothing but its place
          <i key={at} className={at < used ? "full" : at < full ? "waste" : undefined} />
        ))}
      </span>
      {tokens} tok{unused > 0 && ` · ${unused} unused`}
    </span>
  );
}
