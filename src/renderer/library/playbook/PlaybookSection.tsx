/*
 * Edits one playbook at a time and shows beside it what the open project ends up with. The chosen
 * scope, null for all projects or the open folder, decides which rules are listed and where a
 * change goes. The opening text and the shelf work from the folder's merged rules whichever scope
 * is chosen. Changes go to the playbook store and come back through its hooks, so no component
 * here keeps rules of its own.
 */
import { useCallback, useMemo } from "react";
import type { ListedItem } from "../../../shared/library/items";
import { MODES, merge, type PlaybookRule, type RuleMode } from "../../../shared/library/playbook";
import { folderName, useFolder } from "../../state/projects";
import { AddItemMenu } from "../../ui/AddItemMenu";
import { QuietButton } from "../../ui/Controls";
import { Glossary } from "../Glossary";
import { useLibrary } from "../known";
import { spineColour, type Tier, tierOf } from "../libraryShelf";
import { show, useOpenItem, useShowing } from "../showing";
import { Spine } from "../skills/SkillShelf";
import { LibraryRule } from "./LibraryRule";
import { OpeningText, OverBudget, SizeLine, useOpeningPreview } from "./OpeningPreview";
import { addRule, changeRule, type RulePatch, removeRule, useRules } from "./playbooks";
import "./playbook.css";

/**
 * Typed as a full Record, so a new rule mode doesn't compile until it has a heading here.
 */
const GROUP_LABEL: Record<RuleMode, string> = {
  always: "Told every time",
  "on-demand": "In the rulebook, the agent decides",
  step: "Put in by a workflow step",
  off: "Off",
};

/**
 * The order here is the order on screen. The third tier, box, is left out on purpose of display:
 * items in it are sorted but not drawn.
 */
const TIERS: { tier: Tier; label: string; words: string }[] = [
  { tier: "desk", label: "On the desk", words: "told every time" },
  { tier: "shelf", label: "On the shelf", words: "pointed at" },
];

/** The rules that hold in a project: its own over those for all. */
export function useEffectiveRules(folder: string | null): readonly PlaybookRule[] {
  // Both hooks run even without a folder, as React needs the same hooks at each render. With a
  // null folder both read the playbook of all projects, and that one is returned unmerged.
  const global = useRules(null);
  const own = useRules(folder);
  // The memo keeps the same array until one of the two playbooks changes, so whoever depends on it
  // isn't set off by each render.
  return useMemo(() => (folder ? merge([global, own]) : global), [folder, global, own]);
}

/** What agents are told of the library, and when. */
export function PlaybookSection() {
  const folder = useFolder();
  const items = useLibrary((known) => known.items);
  // A rule holds only an item's id. A rule whose item isn't in the library finds nothing here, and
  // its row is then given an undefined item.
  const byId = useMemo(() => new Map(items.map((item) => [item.id, item])), [items]);
  const rules = useEffectiveRules(folder);
  // Without an open folder this is true whatever the store says, so scope can't point at a project
  // that isn't there. The hook stands left of the || so that it runs at each render; on the right
  // it would be skipped whenever no folder is open.
  const everywhere = useShowing((showing) => showing.everywhere) || !folder;
  const help = useShowing((showing) => showing.help);
  const preview = useOpeningPreview(folder);
  // Null is the store's key for the playbook of all projects. It also serves as the key of the
  // rule list below, so that switching scope mounts a new list and no row carries local state from
  // one playbook to the other.
  const scope = everywhere ? null : folder;

  return (
    <div className="room-main playbook">
      <OverBudget preview={preview} />
      <header>
        <div className="seg small" role="group" aria-label="Playbook scope">
          <button type="button" aria-pressed={everywhere} onClick={() => show({ everywhere: true })}>
            Everywhere
          </button>
          {folder && (
            <button type="button" aria-pressed={!everywhere} onClick={() => show({ everywhere: false })}>
              {folderName(folder)}
            </button>
          )}
        </div>
        <SizeLine preview={preview} />
        <QuietButton
          aria-label="What do these words mean?"
          data-hint="What do these words mean?"
          aria-expanded={help}
          onClick={() => show({ help: !help })}
        >
          ?
        </QuietButton>
      </header>
      {help && <Glossary />}
      <div className="columns">
        <Rules key={scope} scope={scope} byId={byId} />
        <OpeningText folder={folder} rules={rules} byId={byId} preview={preview} />
      </div>
      <LowShelf items={items} rules={rules} />
    </div>
  );
}

/** What every agent of the project has at hand, as books. */
function LowShelf({ items, rules }: { items: readonly ListedItem[]; rules: readonly PlaybookRule[] }) {
  const openItem = useOpenItem();
  // Built anew at each render, so pushing into these arrays changes nothing shared. Each tier
  // needs its array, box too, or the push below would fail for an item of that tier.
  const shelved: Record<Tier, ListedItem[]> = { desk: [], shelf: [], box: [] };
  // Goes by the merged rules: an item that the project has no rule for can still lie on the desk
  // through a rule for all projects. Within a tier the items keep the library's order.
  for (const item of items) shelved[tierOf(rules, item.id)].push(item);
  return (
    <section className="low-shelf" aria-label="What is on the desk and the shelf">
      {TIERS.map(({ tier, label, words }) => (
        <div key={tier}>
          <p>
            <strong>{label}</strong> <small>{words}</small>
          </p>
          <div className="across books">
            {shelved[tier].map((item) => (
              <button
                key={item.id}
                type="button"
                className="filter"
                aria-label={`Open ${item.name}`}
                onClick={() => openItem(item.id, { section: "skills", find: "" })}
              >
                <Spine colour={spineColour(item.name)} />
                <span className="cut">{item.name}</span>
              </button>
            ))}
            {shelved[tier].length === 0 && <small>nothing here</small>}
          </div>
        </div>
      ))}
    </section>
  );
}

/** The rules of one playbook. Each change is saved at once. */
function Rules({ scope, byId }: { scope: string | null; byId: ReadonlyMap<string, ListedItem> }) {
  const items = useLibrary((known) => known.items);
  const rules = useRules(scope);
  // Read only to word the empty list. Under Everywhere it is the same list as the one above, so
  // when that is empty this is too, and the text about following Everywhere can appear for a
  // project alone.
  const everywhere = useRules(null);
  // Tells the menu which items already have a rule in this playbook. A rule in the other playbook
  // doesn't count, so a project can add its own rule for an item that Everywhere has too.
  const added = useMemo(() => new Set(rules.map(({ id }) => id)), [rules]);
  // Bound to the scope and taking the id as an argument, so that all rows share one function,
  // which stays the same until the scope changes.
  const change = useCallback((id: string, patch: RulePatch) => changeRule(scope, id, patch), [scope]);
  const remove = useCallback((id: string) => removeRule(scope, id), [scope]);
  return (
    <div className="rules">
      {rules.length === 0 && (
        <p className="faint">
          {everywhere.length > 0
            ? "No rules of its own. Agents in this project follow those under Everywhere."
            : `No rules. Agents in ${scope === null ? "any" : "this"} workspace get nothing from the library until you add some.`}
        </p>
      )}
      <section aria-label="Playbook rules">
        {MODES.map((mode) => {
          // Modes follow the order of MODES, and rules within one keep the playbook's order. A
          // mode without rules yields false, which React draws as nothing, so no empty heading
          // appears.
          const own = rules.filter((rule) => rule.mode === mode);
          return (
            own.length > 0 && (
              <div key={mode}>
                <h4>
                  {GROUP_LABEL[mode]} <span className="faint">{own.length}</span>
                </h4>
                <ul className="rule-list">
                  {own.map((rule) => (
                    <LibraryRule
                      key={rule.id}
                      rule={rule}
                      item={byId.get(rule.id)}
                      onChange={change}
                      onRemove={remove}
                    />
                  ))}
                </ul>
              </div>
            )
          );
        })}
      </section>
      <AddItemMenu
        items={items}
        added={added}
        onAdd={(id) => {
          // Adding comes first: the store holds the new rule as soon as this returns, before the
          // save is answered, so there is a rule to point at. For an id already there nothing is
          // added, and the existing rule is pointed at.
          addRule(scope, id);
          show({ point: id });
        }}
      />
    </div>
  );
}
