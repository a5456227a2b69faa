import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import http from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { removeTempFolders, tempFolder } from "../../git/fixture";
import { flow } from "../fixture";
import { agentWithGit } from "./fixture";
import { createGitHooks } from "./scripts";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

const COMMIT_HELD = /^Quillmoor: this commit is held\. Not yet: this office wants your plan approved first\./;

test("a repository that only lies in the agent's folder is none of the office's business", async () => {
  const { engine, type, origin, agent, project } = await agentWithGit();
  project.git("-c", "protocol.file.allow=always", "submodule", "add", "-q", origin, "sub");
  const run = engine.tasks.begin("fox", "Door");
  for (const command of [
    `git clone -q ${origin} copy && cd copy && echo 2 >> door.ts && git commit -qam copy && git push -q origin main:copied`,
    "git init -q -b main made && cd made && git commit -q --allow-empty -m made && git reset -q --hard HEAD",
    `git -c protocol.file.allow=always submodule add -q ${origin} part && cd part && echo 2 >> door.ts && git commit -qam part`,
  ]) {
    expect(await type(command), command).toBe("");
  }
  expect(engine.core.byId(run)).toMatchObject({ status: "open", rounds: [{ commits: [] }] });
  expect(engine.core.byId(run)?.landed).toBeUndefined();
  expect(existsSync(join(agent.cwd, "part/door.ts"))).toBe(true);
});

test("the own hooks of the repository that called run as if the office's weren't there", async () => {
  const { type, head, agent, project, home, origin } = await agentWithGit({
    workflow: flow([{ id: "pr", kind: "pr" }]),
  });
  const said = join(home, "said");
  const hook = (at: string, name: string, rest = "") =>
    `mkdir -p ${at} && printf '#!/bin/sh\\necho "${at} ${name}" >> "${said}"\\n${rest}' > ${at}/${name} && chmod +x ${at}/${name}`;
  const own = join(project.dir, ".git/hooks");
  const lines = () => readFileSync(said, "utf8").trim().split("\n").splice(0);
  expect(await type(hook(own, "pre-commit"))).toBe("");
  expect(await type(hook(own, "pre-push", `cat >> "${said}"`))).toBe("");
  expect(await type("echo 2 >> door.ts && git commit -qam door && git push -q origin HEAD")).toBe("");
  expect(lines()).toEqual([
    `${own} pre-commit`,
    `${own} pre-push`,
    expect.stringMatching(/^HEAD \w{40} refs\/heads\/qm\/fox 0{40}$/),
  ]);
  // All that git says of its refs reaches it, too.
  expect(await type(hook(own, "reference-transaction", `echo "$1" >> "${said}"\ncat >> "${said}"`))).toBe("");
  const refs = ["REBASE_HEAD", "refs/tags/one", "refs/tags/two"];
  expect(await type(`printf 'create %s HEAD\n' ${refs.join(" ")} | git update-ref --stdin`)).toBe("");
  const told = refs.map((ref) => `${"0".repeat(40)} ${head()} ${ref}`);
  const each = (state: string) => [`${own} reference-transaction`, state, ...told];
  expect(lines().slice(3)).toEqual([...each("prepared"), ...each("committed")]);
  // A project's packages may bring hooks while the agent works.
  await new Promise((done) => setTimeout(done, 1_100));
  expect(await type(`git config core.hooksPath .husky && ${hook(".husky", "commit-msg", "exit 1")}`)).toBe("");
  expect(await type("echo 3 >> door.ts && git commit -qam door")).toMatch(/^exit 1/);
  expect(lines().at(-1)).toBe(".husky commit-msg");
  expect(await type("git checkout -q door.ts && git config --unset core.hooksPath")).toBe("");
  // Elsewhere it is that repository's, here from a folder that its settings name.
  expect(
    await type(
      `git clone -q ${origin} copy && cd copy && git config core.hooksPath hooks && ${hook("hooks", "commit-msg", "exit 1")}`,
    ),
  ).toBe("");
  expect(await type("echo 2 >> door.ts && git commit -qam door", "copy")).toMatch(/^exit 1/);
  expect(lines().at(-1)).toBe("hooks commit-msg");
  expect(existsSync(join(agent.cwd, "copy/door.ts"))).toBe(true);
});

test("an installer that writes its hooks into the office's folder changes nothing", async () => {
  const { engine, type, hooks, scripts } = await agentWithGit();
  onTestFinished(scripts.guard());
  engine.tasks.begin("fox", "Door");
  const install = [
    'cd "$(git rev-parse --git-path hooks)"',
    "mv pre-commit pre-commit.old",
    "printf '#!/bin/sh\\nexit 0\\n' > pre-commit",
    "chmod +x pre-commit",
    "rm reference-transaction",
  ];
  expect(await type(install.join(" && "))).toBe("");
  const text = (name: string) => readFileSync(join(hooks, name), "utf8");
  await vi.waitFor(() => expect(text("reference-transaction")).toBe(text("pre-commit")), 20_000);
  expect(await type("echo 2 >> door.ts && git commit -am door")).toMatch(COMMIT_HELD);
  await vi.waitFor(() => expect(existsSync(join(hooks, "pre-commit.old"))).toBe(false), 20_000);
});

test("without the office git goes on, and a foreign address gets nothing", async () => {
  const { engine, type, asked } = await agentWithGit();
  const run = engine.tasks.begin("fox", "Door");
  const commit = "echo 2 >> door.ts && git commit -qam door";
  for (const [name, value] of [
    ["QM_AGENT_TOKEN", ""],
    ["QM_AGENT_TOKEN", "another"],
    ["QM_MCP_URL", "http://127.0.0.1:1/mcp"],
    ["QM_MCP_URL", "http://127.0.0.1:1@localhost.example:80/mcp"],
  ] as const) {
    expect(await type(commit, "", { [name]: value }), value).toBe("");
  }
  expect(asked).toEqual([]);
  // The person's web proxy never hears of it.
  const proxy = { http_proxy: "http://127.0.0.1:1", HTTP_PROXY: "http://127.0.0.1:1", ALL_PROXY: "http://127.0.0.1:1" };
  expect(await type(commit, "", proxy)).toMatch(COMMIT_HELD);
  // From a program's sandbox only its own proxy leads out.
  const way = http.createServer((_, res) => res.end('{"block":"This way."}')).listen(0, "127.0.0.1");
  onTestFinished(() => void way.close());
  await once(way, "listening");
  const http_proxy = `http://box:key@127.0.0.1:${(way.address() as AddressInfo).port}`;
  const away = { http_proxy, QM_MCP_URL: "http://127.0.0.1:1/mcp" };
  expect(await type(commit, "", { ...away, SANDBOX_RUNTIME: "1" })).toContain("this commit is held. This way.");
  // One of the person's own on this computer may pass the agent's token on.
  expect(await type(commit, "", away)).toBe("");
  // Nor does the office hear of what can't have landed.
  engine.plans.decide(run, "released");
  expect(await type(commit)).toBe("");
  expect([asked.includes("git-ref"), asked.includes("git-landed")]).toEqual([true, false]);
  const refs = ["heads/idea", "tags/a", "tags/b", "tags/c", "tags/d"].map((name) => `refs/${name}`);
  expect(await type(`printf 'create %s HEAD\\n' ${refs.join(" ")} | git update-ref --stdin`)).toBe("");
  expect(asked).toContain("git-landed");
});

test("the hooks that slow git down most lie there only while somebody listens", () => {
  onTestFinished(removeTempFolders);
  const [folder, own] = [join(tempFolder(), "git-hooks"), tempFolder()];
  let on = false;
  const scripts = createGitHooks(folder, () => on);
  const costly = () => readdirSync(folder).filter((name) => /reference|index/.test(name));
  scripts.mend();
  expect([readdirSync(folder).length, costly()]).toEqual([18, []]);
  on = true;
  scripts.mend();
  expect(costly()).toEqual(["reference-transaction"]);
  on = false;
  scripts.mend();
  expect(costly()).toEqual([]);
  writeFileSync(join(own, "post-index-change"), "#!/bin/sh\n");
  scripts.mend(own);
  scripts.mend();
  expect(costly()).toEqual(["post-index-change"]);
});
