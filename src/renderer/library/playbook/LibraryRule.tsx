/*
 * Draws one rule of a playbook: its item, how firm it is, when it applies, and a menu to change
 * its mode or take it out. The rule isn't kept here: each choice goes up as a patch through
 * `onChange`, and the result comes back as a prop. `showing.point` carries the keyboard focus over
 * a change of mode: the menu sets it to the rule's id, and the row with that id takes the focus
 * and clears it.
 */
import { type ChangeEvent, memo, useEffect, useRef } from "react";
import type { ListedItem } from "../../../shared/library/items";
import { MODES, type PlaybookRule, type RuleMode, STRENGTHS } from "../../../shared/library/playbook";
import { PixelIcon } from "../../pixel/PixelIcon";
import { focusOn } from "../../ui/keyboard";
import { MenuButton } from "../../ui/Popup";
import { show, useShowing } from "../showing";
import { KIND_ICON } from "../skills/SkillShelf";
import type { RulePatch } from "./playbooks";

const MODE_LABEL: Record<RuleMode, string> = {
  always: "Told every time",
  "on-demand": "Pointed at",
  step: "By a step",
  off: "Off",
};

interface LibraryRuleProps {
  rule: PlaybookRule;
  /** Missing when it has left the library. */
  item?: ListedItem;
  /**
   * The patch holds only the field that changes.
   */
  onChange(id: string, patch: RulePatch): void;
  onRemove(id: string): void;
}

/** A rule of a playbook; its mode stands over it. */
export const LibraryRule = memo(function LibraryRule({ rule, item, onChange, onRemove }: LibraryRuleProps) {
  const { id, mode, when, strength } = rule;
  // The radios light up as a gauge, up to and including the chosen one: for the second strength
  // this is 1, and places 0 and 1 are lit.
  const lit = STRENGTHS.indexOf(strength);
  const row = useRef<HTMLLIElement>(null);
  // A plain yes or no, so the effect runs when this row starts or stops being the one pointed at.
  // A row that mounts in its new group finds it already true.
  const wanted = useShowing((showing) => showing.point === id);
  useEffect(() => {
    if (!wanted) return;
    // Takes whichever comes first in the document: the `when` field of an on-demand rule,
    // otherwise a button. The radios are inputs and don't match.
    focusOn(row.current!.querySelector<HTMLElement>("textarea, button"));
    // Cleared once used. If the id stayed, pointing at the same rule again would change nothing,
    // and the effect wouldn't run.
    show({ point: undefined });
  }, [wanted]);
  return (
    <li ref={row} className={`rule ${mode}`}>
      <span className="centred rule-icon">{item && <PixelIcon name={KIND_ICON[item.kind]} />}</span>
      <div className="grow">
        <strong className="medium breaks" title={item?.description}>
          {item?.name ?? `${id} (missing)`}
        </strong>
        {mode === "on-demand" && <When id={id} when={when} onChange={(text) => onChange(id, { when: text })} />}
      </div>
      {mode !== "off" && (
        <span className={`across gauge ${strength}`} role="radiogroup" aria-label={`Firmness of ${id}`}>
          {STRENGTHS.map((each, at) => (
            <input
              key={each}
              type="radio"
              name={`firmness-${id}`}
              className={at <= lit ? "lit" : undefined}
              aria-label={each}
              title={each}
              checked={each === strength}
              onChange={() => onChange(id, { strength: each })}
            />
          ))}
          <small aria-hidden="true">{strength}</small>
        </span>
      )}
      <MenuButton
        label={`More for ${id}`}
        menuLabel={`Move ${id}`}
        hint="Move it, or take it out"
        className="icon-btn small"
        place="end"
        entries={[
          ...MODES.filter((each) => each !== mode).map((each) => ({
            label: MODE_LABEL[each],
            onPick: () => {
              onChange(id, { mode: each });
              // It moves to another group, from under the keyboard.
              show({ point: id });
            },
          })),
          { label: "Remove from playbook", bad: true, onPick: () => onRemove(id) },
        ]}
      >
        <PixelIcon name="dots" />
      </MenuButton>
    </li>
  );
});

/** One sentence: what is pasted over several lines becomes one. */
const sentence = (text: string) => text.replace(/\s*[\r\n]+\s*/g, " ");

/**
 * Keeps `when` to one line in a field that could take several. Enter is stopped at the key; breaks
 * that come in another way, such as a paste, are taken out in `type`.
 */
function When({ id, when, onChange }: { id: string; when: string; onChange(when: string): void }) {
  const type = ({ target }: ChangeEvent<HTMLTextAreaElement>) => {
    const { value, selectionStart } = target;
    const text = sentence(value);
    // Ordinary typing skips this, so the browser's own caret is left alone.
    if (text !== value) {
      // The caret stays behind what was pasted.
      const caret = sentence(value.slice(0, selectionStart)).length;
      // Set by hand before `onChange`: when the same text comes back as `when`, the field already
      // has it and the caret isn't moved. "a \n  b" with the caret at its end, 6, becomes "a b"
      // with the caret at 3.
      target.value = text;
      target.setSelectionRange(caret, caret);
    }
    onChange(text);
  };
  return (
    <textarea
      className="field when"
      rows={1}
      aria-label={`When to use ${id}`}
      placeholder="when does it apply? plain words the agent can judge: a research task, a merge conflict, failing tests"
      value={when}
      onChange={type}
      onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
    />
  );
}
