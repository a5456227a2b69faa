// The person has Claude Code run commands in its sandbox: what holds there, on their own login and on another one.
import { spawnSync } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { API_KEY } from "./program";
import { closeShop, openShop } from "./shop";

/**
 * This is the limit for a single poll. Each account gets one, so both together still fit within
 * the 200_000 of the whole test.
 */
const LONG = { timeout: 60_000 };
/**
 * spawnSync doesn't throw for a program that isn't installed but sets error in its result. An exit
 * code other than 0 sets none, so this asks only whether both can be started.
 */
const isHere = ["bwrap", "socat"].every((program) => !spawnSync(program, ["--version"]).error);

test.skipIf(!isHere)(
  "agents on all accounts stay in the sandbox, and git's gates hold there",
  async () => {
    // The project's own settings add sandbox entries without enabled, which stands only in the
    // person's settings. The sandbox must hold with both read together.
    const added = { sandbox: { excludedCommands: ["docker"], network: { allowedDomains: ["a.example"] } } };
    const shop = await openShop({
      files: { "door.ts": "1\n", ".claude/settings.json": JSON.stringify(added) },
      settings: {
        sandbox: { enabled: true },
        permissions: { allow: ["Bash"] },
        skipDangerousModePermissionPrompt: true,
      },
    });
    const { app, home, model, project } = shop;
    try {
      await app.ask(async (qm) => qm.setPrefs({ workflows: { ...(await qm.getPrefs()).workflows, enabled: true } }));
      const work = await app.ask((qm) => qm.addAccount("claude", "Work"));
      const file = join(home, "accounts", work, ".claude.json");
      // The spread below puts these two keys over the ones in the file, whole and not merged. What
      // else the account's file holds stays.
      const known = {
        projects: { [project]: { hasTrustDialogAccepted: true } },
        customApiKeyResponses: { approved: [API_KEY.slice(-20)], rejected: [] },
      };
      writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, "utf8")), ...known }));
      // The empty string is the person's own login, the other value the account added above.
      for (const account of ["", work]) {
        const options = { permissionMode: "bypassPermissions", account };
        const { id } = await app.ask((qm, folder, options) => qm.addAgent(folder, options), project, options);
        // Semicolons let each step run whatever the one before returned. The variable is printed
        // first and the commit tried last, the order in which the pattern below looks for them.
        const command = "env | grep ^SANDBOX_RUNTIME; echo 2 > door.ts; git commit -qam door";
        const steps = [
          'call mcp__quillmoor__task_begin {"title":"Gift cards"}',
          `call Bash ${JSON.stringify({ command, description: "Work" })}`,
        ];
        // Requests from here on count, or the second account would pass on the results of the
        // first.
        const asked = model.requests.length;
        await app.ask((qm, id, text) => qm.chatSend(id, text), id, steps.join("\nthen\n"));
        const results = () => model.requests.slice(asked).map(({ results }) => results);
        await expect
          .poll(results, LONG)
          .toContainEqual(expect.stringMatching(/SANDBOX_RUNTIME=1.*this commit is held/s));
      }
    } finally {
      await closeShop(shop);
    }
  },
  200_000,
);
