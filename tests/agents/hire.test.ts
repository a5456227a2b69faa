import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { gitIn, newRepo, removeTempFolders, repoAt, type TestRepo } from "../../src/main/git/fixture";
import { createWorktree } from "../../src/main/git/worktrees";
import { projectSlug } from "../../src/main/providers/claude/transcript/places";
import { type Office, openOffice } from "../support/office";

let office: Office;
let repo: TestRepo;
let unsaved: string[];
beforeEach(async () => {
  unsaved = [];
  // The callback reads `unsaved` when it is called, not now, so a test can assign another list
  // after the office is open.
  office = await openOffice({}, ({ services }) => services.answer({ unsavedFiles: () => unsaved }));
  repo = newRepo();
  repo.commit("first", { "a.txt": "a" });
});
// The office closes first, so that the folders don't vanish under one that is still open.
afterEach(async () => {
  await office.close();
  removeTempFolders();
});

/**
 * Sorting lets tests compare with a fixed list. Without `trim` the newline at the end of git's
 * output would add an empty name.
 */
const branches = () => repo.git("branch", "--format=%(refname:short)").trim().split("\n").sort();

describe("hiring into a repository", () => {
  test("gives a folder and a branch, and options the program knows", async () => {
    const options = { model: "opus", effort: "unheard-of", instructions: "Be brief." };
    const bob = await office.ask("add-agent", repo.dir, options, "Bob!");
    // The name is reduced before it is used: "Bob!" gives "bob", and the branch is built from
    // that.
    expect(bob).toMatchObject({ name: "bob", branch: "qm/bob", base: "main", started: false });
    // An effort that isn't known is left out of the options instead of making the hire fail.
    expect(bob.options).toEqual({ model: "opus", instructions: "Be brief." });
    expect((await office.standins.run(1)).cwd).toBe(bob.cwd);
    expect(bob.cwd.startsWith(join(office.home, "worktrees"))).toBe(true);
    // An agent hired in place gets no worktree, so it works in the repository's own folder and has
    // neither branch nor base.
    const here = await office.ask("add-agent", repo.dir, { inPlace: true });
    expect(here).toMatchObject({ cwd: repo.dir, branch: null, base: null });
  });

  test("asks what to do with what an earlier agent left", async () => {
    repo.git("branch", "qm/bob");
    // Without a choice a leftover makes the hire fail. "reuse" takes over what is there, "replace"
    // begins again under the same name.
    const hire = (choice?: "replace" | "reuse") => office.ask("add-agent", repo.dir, {}, "bob", undefined, choice);
    expect(await office.ask("hire:leftover", repo.dir, "bob")).toMatchObject({ hasBranch: true, hasFolder: false });
    await expect(hire()).rejects.toThrow("A branch or folder named qm/bob is left over from an earlier agent here.");
    const bob = await hire("reuse");
    // The new name doesn't rename the branch: rob still works on qm/bob. A check that compared
    // agents' names alone would find "bob" free here.
    await office.ask("rename-agent", bob.id, "rob");
    await expect(hire("replace")).rejects.toThrow("rob still works on qm/bob. Pick another name.");
    await office.ask("remove-agent", bob.id, "keep-worktree");
    // This file marks the old folder. The path is the same after the replacement, so only the
    // missing file shows that the folder was made anew.
    writeFileSync(join(bob.cwd, "left.txt"), "left");
    expect((await hire("replace")).cwd).toBe(bob.cwd);
    expect(existsSync(join(bob.cwd, "left.txt"))).toBe(false);
  });

  test("leaves alone what an agent works on whose project is another folder of the same repository", async () => {
    repo.commit("parts", { "web/a.txt": "a", "api/a.txt": "a" });
    // Both projects lie in one repository and so share its branches: "bob" means qm/bob for web as
    // well as for api, though their paths differ.
    const [web, api] = ["web", "api"].map((part) => join(repo.dir, part)) as [string, string];
    await office.ask("add-agent", web, {}, "bob");
    expect(await office.ask("hire:leftover", api, "bob")).toMatchObject({ inUse: "bob" });
    // Neither choice gets past an agent that still works on the branch; they are only for what
    // nobody uses.
    for (const choice of ["reuse", "replace"] as const)
      await expect(office.ask("add-agent", api, {}, "bob", undefined, choice)).rejects.toThrow(
        "bob still works on qm/bob. Pick another name.",
      );
  });

  test("tells what its branch holds that nobody has merged", async () => {
    const bob = await office.ask("add-agent", repo.dir, {}, "bob");
    const subjects = async () => (await office.ask("agent:unmerged", bob.id))?.subjects;
    expect(await subjects()).toEqual([]);
    repoAt(bob.cwd).commit("one", { "one.txt": "1\n" });
    repoAt(bob.cwd).commit("two", { "two.txt": "2\n" });
    // The newest commit comes first.
    expect(await subjects()).toEqual(["two", "one"]);
    // A squash puts both changes into one new commit on main, so "one" and "two" never become part
    // of main's history. The empty list below therefore can't come from looking at ancestors
    // alone.
    repo.git("merge", "-q", "--squash", "qm/bob");
    repo.git("commit", "-q", "-m", "both");
    expect(await subjects()).toEqual([]);
  });

  test("copies a conversation into a worktree of its own, from the source's branch", async () => {
    const bob = await office.ask("add-agent", repo.dir, {}, "bob");
    await expect(office.ask("clone-agent", bob.id)).rejects.toThrow("bob has not started a conversation yet");
    await office.ask("chat:send", bob.id, "hello");
    // The request may be answered before the conversation counts as started, and a clone asked for
    // too early meets the refusal above.
    await office.until(() => office.agents.byId(bob.id)!.started);
    // Only bob's branch has this commit. Finding it last in the clone's log shows that the clone
    // branched off from there, although its base is still main.
    gitIn(bob.cwd, "commit", "--allow-empty", "-m", "work");
    const clone = await office.ask("clone-agent", bob.id, "opus");
    expect(clone).toMatchObject({ forkOf: bob.sessionId, cloneOf: bob.id, base: "main", options: { model: "opus" } });
    expect(gitIn(clone.cwd, "log", "-1", "--format=%s").trim()).toBe("work");
    expect((await office.standins.run(2)).option("--resume")).toBe(clone.forkOf);

    // The program ends at once when it is told to go on with a conversation that isn't there.
    await office.ask("chat:send", bob.id, "/clear");
    // Clearing gives bob another session id. The clone's `forkOf` still holds the old one, so it
    // serves for comparison from here on.
    await office.until(() => office.agents.byId(bob.id)!.sessionId !== clone.forkOf);
    // What the old one still had to tell, and what its subagents asked there, comes late.
    const program = await office.standins.run(1);
    // Both hooks carry the old session id. Taking the id over from any hook that comes in would
    // put bob back into the conversation he has cleared.
    await program.hook("Stop", { session_id: clone.forkOf });
    await program.hook("SubagentStop", { session_id: clone.forkOf, agent_id: "sub" });
    expect(office.agents.byId(bob.id)!.sessionId).not.toBe(clone.forkOf);
    // The cleared conversation has nothing to fork yet, so this clone's program gets a session id
    // of its own and not one to resume.
    const fresh = await office.ask("clone-agent", bob.id);
    expect((await office.standins.run(3)).option("--session-id")).toBe(fresh.sessionId);
  });
});

test("a hire that is refused at the last moment leaves no branch behind", async () => {
  // Both requests name the same session and are under way together, so only one may have it.
  // Sorting the outcomes leaves open which one wins.
  const session = randomUUID();
  const asked = await Promise.allSettled([1, 2].map(() => office.ask("resume-session", repo.dir, session)));
  expect(asked.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  // Main and the winner's branch make two; a branch left by the refused hire would be a third.
  expect(branches()).toHaveLength(2);
});

test.each([
  ["default", "default"],
  // Another program asked about nothing there: this one goes by its own settings.
  ["bypassPermissions", undefined],
])(
  "a conversation that only an added login has goes on under that login, after the mode %s in %s",
  async (left, mode) => {
    // The logins have to be in place before an office opens, so the one from `beforeEach` gives
    // way to another. As it is stored in the same variable, `afterEach` closes it.
    await office.close();
    office = await openOffice({}, (deps) => {
      const folder = join(deps.home, "work");
      deps.accounts.folders = () => [{ id: "work", dir: folder }];
      // An agent without a login is left as it is; `void` drops the value of the expression.
      deps.accounts.assign = (agent, id) => void (id && Object.assign(agent, { account: id, configDir: folder }));
    });
    const session = randomUUID();
    // The transcript lies only in the folder of the login "work", so whatever finds it must have
    // looked there.
    const projects = join(office.home, "work", "projects", projectSlug(repo.dir));
    mkdirSync(projects, { recursive: true });
    // One message is enough for the history: the file's name gives the id and the message's text
    // gives the title.
    const said = { type: "user", uuid: "u", permissionMode: left, message: { content: "Mend it" } };
    writeFileSync(join(projects, `${session}.jsonl`), `${JSON.stringify(said)}\n`);

    expect(await office.ask("list-history", repo.dir)).toMatchObject([{ id: session, title: "Mend it", inUse: false }]);
    const agent = await office.ask("resume-session", repo.dir, session);
    expect(agent.account).toBe("work");
    const program = await office.standins.run(1);
    // The id alone isn't enough: the program must also be pointed to the folder in which the
    // conversation lies.
    expect([program.option("--resume"), program.env.CLAUDE_CONFIG_DIR]).toEqual([session, join(office.home, "work")]);
    // Undefined means that the option isn't passed at all.
    expect(program.option("--permission-mode")).toBe(mode);
    expect(await office.ask("list-history", repo.dir)).toMatchObject([{ inUse: true, agentName: agent.name }]);

    // The files of agents that sleep are kept young.
    writeFileSync(join(projects, `${randomUUID()}.jsonl`), `${JSON.stringify(said)}\n`);
    // The agent was last active one second after the start of 1970, while its file claims to be a
    // minute ahead of now. By the file's time it would come first; it is expected second, so the
    // agent's own time decides.
    office.agents.byId(agent.id)!.activeAt = 1_000;
    utimesSync(join(projects, `${session}.jsonl`), new Date(), new Date(Date.now() + 60_000));
    expect(await office.ask("list-history", repo.dir)).toMatchObject([{ inUse: false }, { id: session }]);
  },
);

describe("removing", () => {
  test("keeps uncommitted work until told to drop it", async () => {
    const bob = await office.ask("add-agent", repo.dir, {}, "bob");
    await office.ready(bob.id);
    writeFileSync(join(bob.cwd, "new.txt"), "new");
    // A file git doesn't track yet counts as work too. The refusal keeps the agent but leaves it
    // offline, which is why it is woken below.
    expect(await office.ask("remove-agent", bob.id)).toEqual({ ok: false, dirty: expect.stringContaining("new.txt") });
    expect(await office.ask("list-agents")).toMatchObject([{ name: "bob", online: false }]);
    await office.ask("wake-agent", bob.id);
    await office.standins.run(2);
    // The second request arrives while the first is at work, and has to succeed as well instead of
    // failing on what is already gone.
    const clicks = [1, 2].map(() => office.ask("remove-agent", bob.id, "discard"));
    expect(await Promise.all(clicks)).toEqual([{ ok: true }, { ok: true }]);
    expect([existsSync(bob.cwd), branches()]).toEqual([false, ["main"]]);
    expect(readdirSync(join(office.home, "agents"))).toEqual([]);
    expect(await office.ask("list-agents")).toEqual([]);
  });

  test("shows first what subagents, worktrees inside and the file editor would lose, and drops only that", async () => {
    // Git's status in bob's folder passes over an ignored path, so changes in the worktree below
    // it show up only if that worktree is asked itself.
    repo.commit("ignores", { ".gitignore": ".trees/" });
    const bob = await office.ask("add-agent", repo.dir, {}, "bob");
    const kid = await office.ask("add-agent", repo.dir, {}, "kid");
    Object.assign(office.agents.byId(kid.id)!, { parent: bob.id });
    gitIn(bob.cwd, "worktree", "add", "-q", "-b", "aside", ".trees/aside");
    // Git refuses to remove a locked worktree unless it is forced twice.
    gitIn(bob.cwd, "worktree", "lock", ".trees/aside");
    // This one has no changes of its own, so it must not appear among the losses as an untracked
    // folder.
    gitIn(bob.cwd, "worktree", "add", "-q", "-b", "seen", "seen");
    const write = (name: string) => writeFileSync(join(bob.cwd, name), "new");
    write(".trees/aside/new.txt");
    writeFileSync(join(kid.cwd, "theirs.txt"), "new");
    unsaved = ["a.txt"];

    const losses = {
      dirty: "?? .trees/aside/new.txt",
      subagents: [{ name: "kid", dirty: "?? theirs.txt" }],
      unsaved: ["a.txt"],
    };
    const refused = await office.ask("remove-agent", bob.id);
    expect(refused).toEqual({ ok: false, ...losses });
    expect((await office.ask("list-agents")).map(({ name }) => name)).toEqual(["bob"]);
    write("later.txt");
    // Consent covers just the losses that are handed in. later.txt came after they were shown, so
    // the removal is refused again with the new list.
    expect(await office.ask("remove-agent", bob.id, "discard", losses)).toMatchObject({
      dirty: "?? later.txt\n?? .trees/aside/new.txt",
    });
    rmSync(join(bob.cwd, "later.txt"));
    expect(await office.ask("remove-agent", bob.id, "discard", losses)).toEqual({ ok: true });
    // The agents' own branches go with them. "aside" and "seen" were made inside bob's folder by
    // hand, so they stay although their worktrees are gone.
    expect([existsSync(bob.cwd), existsSync(kid.cwd), branches()]).toEqual([false, false, ["aside", "main", "seen"]]);
    // Another worktree may take them up.
    expect(gitIn(repo.dir, "worktree", "list").trim().split("\n")).toHaveLength(1);
    expect(office.agents.byId(kid.id)).toBeUndefined();
  });

  test("goes on after the end of the app, which leaves nothing of an agent that was just being hired", async () => {
    const [bob, eve, kim] = await Promise.all(
      ["bob", "eve", "kim"].map((name) => office.ask("add-agent", repo.dir, {}, name)),
    );
    // Cut off before the first file was gone, in the midst of them, and after the last one.
    for (const { id } of [bob!, eve!, kim!]) office.agents.byId(id)!.removing = { merged: true };
    // Nothing in a removal writes files, so a new one means that the folder is in use again. Bob
    // is kept, while eve's and kim's folders only lack files and their removal is finished.
    writeFileSync(join(bob!.cwd, "new.txt"), "new");
    rmSync(join(eve!.cwd, "a.txt"));
    rmSync(kim!.cwd, { recursive: true });
    const at = { repoPath: repo.dir, rootDir: join(office.home, "worktrees") };
    const half = await createWorktree({ ...at, name: "half" });
    // As git leaves it when it is killed.
    repo.git("worktree", "lock", "--reason", "initializing", half.path);
    // Now the folder is no longer a worktree to git, while the repository still lists it as
    // locked. Tidying has to clear both sides.
    rmSync(join(half.path, ".git"));
    const kept = await createWorktree({ ...at, name: "kept" });
    // This worktree is made like "half", but an agent takes it over, and that must save it from
    // the tidying.
    await office.ask("add-agent", repo.dir, {}, "kept", undefined, "reuse");
    // Another home's agent may have got the name since.
    const { path: seen } = await createWorktree({ ...at, name: "seen" });
    // The commit saves the branch and not the folder: qm/seen is still listed below, its worktree
    // isn't. "half" has no commit of its own and loses both.
    gitIn(seen, "commit", "--allow-empty", "-m", "work");

    await office.agents.tidy();
    expect((await office.ask("list-agents")).map(({ name }) => name)).toEqual(["bob", "kept"]);
    expect([existsSync(join(bob!.cwd, "new.txt")), existsSync(kept.path), branches()]).toEqual([
      true,
      true,
      ["main", "qm/bob", "qm/kept", "qm/seen"],
    ]);
    expect(readdirSync(dirname(bob!.cwd)).sort()).toEqual(["bob", "kept"]);
  });

  test("keeps the branch until its work is merged, in whatever way, also where it was pushed", async () => {
    const bob = await office.ask("add-agent", repo.dir, {}, "bob");
    repoAt(bob.cwd).commit("one", { "one.txt": "1\n" });
    repo.git("remote", "add", "origin", repo.dir);
    // The tracking ref is written by hand, which looks to git like a branch that was pushed. With
    // an upstream set, `git branch -d` would take qm/bob for merged; the test wants pushed and
    // merged kept apart.
    repo.git("update-ref", "refs/remotes/origin/qm/bob", "qm/bob");
    repo.git("branch", "-q", "--set-upstream-to=origin/qm/bob", "qm/bob");
    await office.ask("remove-agent", bob.id);
    expect(branches()).toEqual(["main", "qm/bob"]);

    // The kept branch is taken up with its commit, so the squash below brings that very work into
    // main and the next removal may delete the branch.
    const next = await office.ask("add-agent", repo.dir, {}, "bob", undefined, "reuse");
    repo.git("merge", "-q", "--squash", "qm/bob");
    repo.git("commit", "-q", "-m", "one");
    await office.ask("remove-agent", next.id);
    expect(branches()).toEqual(["main"]);
  });

  test("isn't gone on with once somebody may have worked there again", async () => {
    const bob = await office.ask("add-agent", repo.dir, {}, "bob");
    office.agents.byId(bob.id)!.removing = { merged: true };
    // On a disk that comes later.
    renameSync(repo.dir, `${repo.dir} away`);
    // The repository can't be found during this run, which must neither throw nor cost the agent
    // its folder.
    await office.agents.tidy();
    renameSync(`${repo.dir} away`, repo.dir);
    // A missing file alone looks like a removal that got halfway. The new file beside it can't
    // come from that, so folder and branch stay.
    rmSync(join(bob.cwd, "a.txt"));
    writeFileSync(join(bob.cwd, "b.txt"), "written instead");
    await office.agents.tidy();
    expect([existsSync(join(bob.cwd, "b.txt")), branches()]).toEqual([true, ["main", "qm/bob"]]);
  });

  test("takes the subagents along, and leaves a folder that others work in", async () => {
    const bob = await office.ask("add-agent", repo.dir, {}, "bob");
    const child = await office.ask("add-agent", repo.dir, {}, "kid");
    Object.assign(office.agents.byId(child.id)!, { parent: bob.id });
    const guest = await office.ask("add-agent", repo.dir, { inPlace: true }, "guest");
    // The guest now works in bob's folder, which therefore has to outlive bob.
    Object.assign(office.agents.byId(guest.id)!, { cwd: bob.cwd });
    // The empty commit isn't in main, so qm/bob stays as well; kid has no such commit and loses
    // folder and branch.
    gitIn(bob.cwd, "commit", "--allow-empty", "-m", "unmerged");
    await office.ask("remove-agent", bob.id);
    expect((await office.ask("list-agents")).map(({ name }) => name)).toEqual(["guest"]);
    expect([existsSync(bob.cwd), existsSync(child.cwd)]).toEqual([true, false]);
    expect(branches()).toEqual(["main", "qm/bob"]);
  });
});
