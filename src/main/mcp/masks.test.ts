import { expect, test } from "vitest";
import { MASK, maskUrl, unmaskUrl } from "../providers/mcp/secretAddress";
import { prepareEntry } from "./entry";
import { maskEntry, unmaskEntry } from "./masks";
import { serverFact } from "./scan";
import { secretsOf } from "./secrets";

const ADDRESS = "https://ann:s3cret@db.test:8443/mcp?scope=a&flag&scope=b#top";

test("a window sees no secret, and what it sends back unchanged stays", () => {
  const masked = maskUrl(ADDRESS);
  expect(masked).toBe(`https://ann:${MASK}@db.test:8443/mcp?scope=${MASK}&flag=${MASK}&scope=${MASK}#top`);
  expect(unmaskUrl(masked, ADDRESS)).toBe(ADDRESS);
  expect(unmaskUrl(masked.replace("db.test", "new.test"), ADDRESS)).toBe(ADDRESS.replace("db.test", "new.test"));

  const entry = { command: "serve", args: ["--port", "1"], env: { TOKEN: "abc", constructor: "x" }, own: { kept: 1 } };
  const shown = maskEntry(entry);
  expect(shown).toEqual({ ...entry, env: { TOKEN: MASK, constructor: MASK } });
  expect(unmaskEntry(shown, entry)).toEqual(entry);
  const other = { serverUrl: ADDRESS, headers: { Authorization: "Bearer t" } };
  expect(unmaskEntry(maskEntry(other), other)).toEqual(other);
});

const ARGS = [
  ...[
    "-y",
    "db-server",
    "postgres://ann:pw1@db.test/shop",
    "--api-key",
    "k1",
    "--token=t1",
    "--use-key",
    "--port",
    "1",
  ],
  ...[
    "--header",
    "Authorization: Bearer b1",
    "-e",
    "GITHUB_TOKEN=g1",
    "-e",
    "MODE=fast",
    "--db=redis://:pw2@cache.test",
    "-e",
    "DB_URL=postgres://ann:pw3@db.test/shop",
  ],
];
const SHOWN = [
  ...["-y", "db-server", `postgres://ann:${MASK}@db.test/shop`, "--api-key", MASK, `--token=${MASK}`, "--use-key"],
  ...["--port", "1", "--header", `Authorization: ${MASK}`, "-e", `GITHUB_TOKEN=${MASK}`, "-e", "MODE=fast"],
  ...[`--db=redis://:${MASK}@cache.test`, "-e", `DB_URL=postgres://ann:${MASK}@db.test/shop`],
];

test("secrets among the arguments are masked, and found again wherever they stand then", () => {
  const entry = { command: "npx", args: ARGS, oauth: { clientId: "me", clientSecret: "c1" } };
  const shown = maskEntry(entry);
  expect(shown).toEqual({ command: "npx", args: SHOWN, oauth: { clientId: "me", clientSecret: MASK } });
  expect(unmaskEntry(shown, entry)).toEqual(entry);
  expect(serverFact(entry)).toBe(`npx ${SHOWN.slice(0, 3).join(" ")} …`);

  const back = (args: string[], old = ARGS) => unmaskEntry({ args }, { args: old }).args;
  expect(back(["--new", ...SHOWN.slice(3)])).toEqual(["--new", ...ARGS.slice(3)]);
  expect(back([...SHOWN.slice(5), ...SHOWN.slice(0, 5)])).toEqual([...ARGS.slice(5), ...ARGS.slice(0, 5)]);
  const moved = [`postgres://ann:${MASK}@new.test/`, ...SHOWN.slice(3)];
  expect(back(moved)).toEqual(["postgres://ann:pw1@new.test/", ...ARGS.slice(3)]);
  expect(back(["--token", "typed", "--api-key", MASK])).toEqual(["--token", "typed", "--api-key", "k1"]);

  const two = ["--key", "a", "--key", "b"];
  expect(back(["--key", MASK, "--key", MASK], two)).toEqual(two);
  // Nobody can tell which of them was taken out.
  expect(() => back(["--key", MASK], two)).toThrow("Type a value for --key: there is none to keep.");
  expect(() => back(["--other-key", MASK])).toThrow("Type a value for --other-key");
  expect(() => back([MASK])).toThrow("there is none to keep");
});

test("secrets in the line that a shell runs are masked word by word", () => {
  const line = `DB=postgres://ann:pw1@db.test/shop npx "db server" --token t1 --api-key='k 1' --port 1 && echo "pw"`;
  const shown = `DB=postgres://ann:${MASK}@db.test/shop npx "db server" --token ${MASK} --api-key=${MASK} --port 1 && echo "pw"`;
  const entry = { command: "bash", args: ["-lc", line] };
  expect(maskEntry(entry).args).toEqual(["-lc", shown]);
  expect(unmaskEntry({ args: ["-lc", `exec ${shown}`] }, entry).args).toEqual(["-lc", `exec ${line}`]);
  expect(() => unmaskEntry({ args: ["-lc", `${shown} ${MASK}`] }, entry)).toThrow("there is none to keep");
  expect(secretsOf({ ...entry, args: ["-c", "run --key 'long secret'"] })).toEqual(["long secret"]);
});

test("a mask with nothing behind it is refused", () => {
  const { env } = { env: { TOKEN: MASK } };
  expect(() => unmaskEntry({ command: "a", env }, { command: "a", env: { OTHER: "b" } })).toThrow(
    "Type a value for TOKEN: there is none to keep.",
  );
  expect(() => unmaskUrl(`https://h/?k=${MASK}`, "https://h/?other=1")).toThrow("Type a value for k in the address");
  expect(() => unmaskUrl(`https://a:${MASK}@h/`, "https://h/")).toThrow("Type the password in the address");
});

test.each([
  ["[]", "An entry is a JSON object, between { and }."],
  ['{"type":"tcp"}', "type is stdio, http or sse."],
  ['{"command":"a","serverUrl":"https://h"}', "An entry has a command or a url, not both."],
  ['{"url":"file:///etc/passwd"}', "url must start with http:// or https://."],
  ['{"url":3}', "url is not an address."],
  ['{"command":" -x"}', "An entry needs a command (what starts the server) or a url."],
  ['{"mcpServers":{"a":{"command":"x"}}}', "Only the inner part is wanted here"],
  ['{"a":{"url":"https://h"}}', "Only the inner part is wanted here"],
  ['{"env":{}}', "An entry needs a command (what starts the server) or a url."],
  ['{"command":"a","args":"b"}', "args is a list of text."],
  ['{"command":"a","env":{"A":1}}', "env is names with text values."],
])("%s is refused", (text, sentence) => {
  expect(() => prepareEntry(text)).toThrow(sentence);
});
