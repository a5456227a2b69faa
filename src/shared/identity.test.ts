/*
 * Checks how stored profiles are cleaned, how a folder finds its profile, and when a login counts
 * as signed out. One helper builds the profiles, with the id doubling as name and login, so a case
 * spells out only the field it is about.
 */
import { expect, test } from "vitest";
import { billboardLine, cleanIdentity, profileFor } from "./identity";

const profile = (id: string, more = {}) => ({ id, name: id, login: id, gitName: "", gitEmail: "a@b", ...more });

test("profiles that break a rule go, with the picks that name them", () => {
  const identity = cleanIdentity({
    profiles: [
      profile("work", { login: " Work " }),
      profile("work", { name: "again" }),
      profile("home", { gitEmail: "nowhere" }),
      profile("Caps"),
      profile("nobody", { login: " " }),
      7,
    ],
    byProject: { "/a": "work", "/b": "home", "/c": 3 },
  });
  // The second "work" is a duplicate, "home" has no @ in its address, "Caps" has a capital in its
  // id, and the login of "nobody" trims to nothing. "/b" goes because it picks the dropped "home".
  expect(identity).toEqual({ profiles: [profile("work", { login: "Work" })], byProject: { "/a": "work" } });
  expect(cleanIdentity("x")).toEqual({ profiles: [], byProject: {} });
});

test("the innermost picked project decides", () => {
  const identity = {
    profiles: [profile("out"), profile("in")],
    byProject: { "/p": "out", "/p/inner": "in", "C:\\p": "in", "/end/": "out" },
  };
  const cases = {
    "/p": "out",
    "/p/other": "out",
    "/p/inner": "in",
    "/p/inner/x": "in",
    "C:\\p\\x": "in",
    "/end/x": "out",
  };
  for (const [folder, id] of Object.entries(cases)) expect(profileFor(identity, folder)?.id, folder).toBe(id);
  // "/p2" and "/p-inner" begin with "/p", but no separator follows it: comparing bare prefixes
  // would fail here.
  for (const folder of ["/p2", "/", "/p-inner"]) expect(profileFor(identity, folder), folder).toBeUndefined();
});

test("the line says when the login is signed out", () => {
  expect(billboardLine(profile("octo"), [{ login: "Octo", active: true }])).toEqual({ text: "octo", out: false });
  expect(billboardLine(profile("octo"), [])).toEqual({ text: "octo", out: true });
  expect(billboardLine(undefined, [])).toBeNull();
});
