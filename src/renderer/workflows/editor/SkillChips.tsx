/*
 * Draws skill ids as a row of tags, each styled by its state and labelled where that state has
 * words.
 */
import type { SkillStates } from "../../../shared/workflows/entries";
import { SKILL_WORDS } from "../flow/stepWords";

export const SkillChips = ({ ids, states }: { ids: readonly string[]; states: SkillStates }) => (
  <p className="across skill-chips" role="group" aria-label="Skills">
    {ids.map((id) => {
      // An id missing from `states` counts as ready.
      const { [id]: state = "ready" } = states;
      return (
        <span key={id} className={`tag ${state}`}>
          {id} {SKILL_WORDS[state] && <small>{SKILL_WORDS[state]}</small>}
        </span>
      );
    })}
  </p>
);
