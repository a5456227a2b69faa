/*
 * Turns an unknown value into layout rules that fit the known places and lengths. Only a rule that
 * is no record or has no known place is refused and named; any other is kept, with its unusable
 * fields left out or cut. The result is built anew field by field, so unknown keys never get
 * through.
 */
import { isRecord, trimmedText } from "../../../shared/clean";
import { type Layout, type LayoutRule, PLACES, type Place } from "../../../shared/looks/look";

const MOST_RULES = 30;
const MOST_NAMES = 20;

/** The rules that can be used, from a record with `rules` or its JSON text; what can't is named. */
export function checkLayout(raw: unknown): { layout: Layout; problems: string[] } {
  // Nothing given is no problem; the other callers pass the sentence that says why there are no
  // rules.
  const none = (...problems: string[]) => ({ layout: { rules: [] }, problems });
  if (raw === undefined || raw === null) return none();
  let read = raw;
  if (typeof raw === "string") {
    try {
      read = JSON.parse(raw);
    } catch {
      return none("Not valid JSON.");
    }
  }
  if (!isRecord(read) || !Array.isArray(read.rules)) return none('Expected {"rules": [...]}.');

  const rules: LayoutRule[] = [];
  const problems: string[] = [];
  // Numbers count from 1 in the list as written, refused rules included. Past 30 kept rules, good
  // ones are dropped silently while bad ones are still named.
  for (const [at, rule] of read.rules.entries()) {
    if (!isRecord(rule) || !isPlace(rule.place)) {
      problems.push(`Rule ${at + 1}: "place" must be one of ${PLACES.join(", ")}.`);
    } else if (rules.length < MOST_RULES) rules.push(checkRule(rule, rule.place));
  }
  return { layout: { rules }, problems };
}

const isPlace = (value: unknown): value is Place => PLACES.some((place) => place === value);

/**
 * A `match` that is no record becomes an empty one. `open` needs a real true, so 1 is left out.
 */
function checkRule(rule: Record<string, unknown>, place: Place): LayoutRule {
  const match = isRecord(rule.match) ? rule.match : {};
  return {
    match: {
      ...given("kind", names(match.kind)),
      ...given("tool", names(match.tool)),
      ...given("text", trimmedText(match.text, 200)),
      ...(match.tone === "bad" && { tone: "bad" }),
    },
    place,
    ...given("group", trimmedText(rule.group, 40)),
    ...given("label", trimmedText(rule.label, 40)),
    ...given("icon", trimmedText(rule.icon, 8)),
    ...(rule.open === true && { open: true }),
  };
}

/** An optional field, absent rather than empty. */
const given = <Name extends string, Value extends { length: number }>(name: Name, value: Value) =>
  (value.length > 0 ? { [name]: value } : {}) as { [key in Name]?: Value };

/** One text or a list of them. */
const names = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value])
    .map((name) => trimmedText(name, 60))
    .filter(Boolean)
    .slice(0, MOST_NAMES);
