/*
 * Checks which of the person's own settings waysIn hands on when an agent works under another
 * account. Each case gives the person's settings, the account's and the project's, then what
 * should remain. The comparison is of the whole result, so a setting that slips through fails a
 * case just as a lost one does.
 */
import { expect, test } from "vitest";
import { waysIn } from "./rules";

const box = (more: object) => ({ sandbox: { ...more } });
const net = (network: object) => box({ network });

test.each<[what: string, own: object, account: object, project: object, given: object]>([
  [
    "a sandbox stays on where others add to it",
    box({ enabled: true }),
    net({ allowedDomains: ["b"] }),
    {},
    box({ enabled: true }),
  ],
  ["what an account says holds there", box({ enabled: true }), box({ enabled: false }), {}, {}],
  [
    "a project's list is added to",
    net({ allowedDomains: ["a"] }),
    {},
    net({ allowedDomains: ["b"] }),
    net({ allowedDomains: ["a"] }),
  ],
  ["an account's list isn't", net({ allowedDomains: ["a"] }), net({ allowedDomains: ["b"] }), {}, {}],
  [
    "but what is denied",
    net({ deniedDomains: ["a"] }),
    net({ deniedDomains: ["b"] }),
    {},
    net({ deniedDomains: ["a"] }),
  ],
  [
    "what can't be read costs only itself",
    box({ enabled: 1, denyRead: "a", failIfUnavailable: true }),
    {},
    {},
    box({ failIfUnavailable: true }),
  ],
  [
    "nor does it empty a part",
    { attribution: "none", sandbox: ["a"], permissions: { defaultMode: "never" } },
    {},
    {},
    {},
  ],
  [
    "rules and keys go other ways",
    { permissions: { allow: ["Bash"], deny: ["Edit"] }, env: { KEY: "k" }, apiKeyHelper: "k" },
    {},
    {},
    {},
  ],
  [
    "a mode that is switched off",
    { permissions: { disableBypassPermissionsMode: "disable" } },
    { permissions: { defaultMode: "bypassPermissions" } },
    {},
    { permissions: { disableBypassPermissionsMode: "disable" } },
  ],
])("the person's own ways on another account: %s", (_what, own, account, project, given) => {
  // The order matters: for a list, waysIn asks only the first entry, the account. So "b" in the
  // project's allowedDomains leaves the person's "a" standing, while "b" in the account's removes
  // it.
  expect(waysIn({ ...own }, [{ ...account }, { ...project }])).toEqual(given);
});
