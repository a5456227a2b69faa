/*
 * Checks which spellings count as a reference to a task, and that start and end cut exactly the
 * written reference out of the text.
 */
import { expect, test } from "vitest";
import { findTodoRefs } from "./refs";

test.each([
  ["see todo#14, TODO #15 and (Todo#007)", ["14", "15", "007"]],
  ["todo#14a xtodo#14 #todo#14 todo#14# _todo#1 étodo#1", []],
  ["todo  #14, todo#1234567, a bare #14", []],
])("%s", (text, ids) => {
  const found = findTodoRefs(text);
  expect(found.map(({ id }) => id)).toEqual(ids);
  for (const { id, start, end } of found) expect(text.slice(start, end)).toMatch(new RegExp(`^todo ?#${id}$`, "i"));
});
