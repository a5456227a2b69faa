import { join } from "node:path";
import type { Agents } from "../agents";
import type { Frame } from "../app/start";
import { repoFolders } from "../git/repoFolders";
import { isGitRepo } from "../git/repository";
import type { With } from "../made";
import { providerById } from "../providers/registry";
import { createIdentity } from "./identity";
import { createProjects } from "./projects";
import { projectsRequests, shownPrefs } from "./requests";
import { createRoles } from "./roles";

type Needs = Pick<With<"records" | "environment">, "home" | "records" | "environment">;

/** The projects, who works in them under which name, and the roles that agents are hired in. */
export function startProjects({ home, records, environment }: Needs) {
  const program = providerById(undefined);
  const identity = createIdentity(join(home, "identity.json"));
  return {
    identity,
    // The program that knows them may be where only the login shell looks.
    tokens: environment.whole().then(identity.refreshTokens),
    roles: createRoles({
      file: join(home, "roles.json"),
      ownHome: program.accounts.ownHome,
      models: program.models.map(({ value }) => value),
    }),
    projects: createProjects({
      file: join(home, "workspaces.json"),
      agents: records.all,
      isGitRepo,
      reposIn: repoFolders,
    }),
  };
}

/** Once there are agents, a project can be removed with them. */
export function openProjects(app: Frame & ReturnType<typeof startProjects> & { agents: Agents }): void {
  const { dispatch, agents, prefs, push } = app;
  prefs.onChange((next) => push("prefs", shownPrefs(next)));
  dispatch.handle(projectsRequests({ ...app, discardAgent: (id) => agents.remove(id, "discard") }));
}
