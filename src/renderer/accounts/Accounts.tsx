/*
 * Lists the accounts of each provider that supports them, with ways to add, rename, sign in to and
 * remove one, and below them the default for new agents and the way to the dialog that moves
 * agents. One list, fetched by look and kept in rows, feeds all of it, and changes made here are
 * followed by a new fetch instead of being patched in. A fetch also follows changes in the agents'
 * accounts or the preferences, the end of a move, a focused window and news from the programs.
 */
import { useCallback, useEffect, useState } from "react";
import type { AccountRow } from "../../shared/projects";
import { useTeam } from "../state/agents";
import { open } from "../state/open";
import { patchGroup, usePrefs } from "../state/preferences";
import { useProviders } from "../state/providers";
import { countSignIns } from "../state/signIns";
import { Button, Select } from "../ui/Controls";
import { useConfirm } from "../ui/Modal";
import { qm } from "../ui/qm";
import { SettingLine } from "../ui/Setting";
import { run, toast } from "../ui/toasts";
import { listen, together } from "../ui/together";
import { AccountLine, choiceOf } from "./AccountLine";
import { AddAccount } from "./AddAccount";
import { useMoves } from "./moves";
import { SignIn } from "./SignIn";
import "./accounts.css";

/** The logins of the agent programs, and who works on which. */
export function Accounts() {
  // Undefined until the first list arrives; the sections are drawn meanwhile without any lines.
  const [rows, setRows] = useState<AccountRow[]>();
  // One value for all providers, which is why a single sign-in can be open at a time. It is the
  // row as it was when sign-in began, and later fetches don't replace it.
  const [signingIn, setSigningIn] = useState<AccountRow>();
  const [ask, question] = useConfirm();
  const prefs = usePrefs();
  const providers = useProviders() ?? [];
  const hired = useTeam(({ all }) => all.length);
  // Joined into one string so that the effect below compares by content; a new array would count
  // as a change each time. Agents on a, a and b give "a,a,b", and moving the last one to a gives
  // "a,a,a".
  const logins = useTeam(({ all }) => all.map(({ account }) => account).join());
  // False also when nothing was sent, because undefined is not false.
  const underway = useMoves(({ sent }) => sent?.arrived === false);

  // The empty dependency list keeps this function the same between renders, so the effects that
  // depend on it don't run again for nothing. A failed fetch ends in a toast and leaves the old
  // rows standing.
  const look = useCallback(async () => {
    try {
      setRows(await qm.listAccounts());
      void countSignIns();
    } catch (error) {
      toast(error);
    }
  }, []);
  const known = prefs?.accounts;
  // Agents come and go, and move; and other windows change the list, too.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what changed is the reason to look
  useEffect(() => {
    // During a move the accounts change one after another, so fetching waits. As underway is a
    // dependency, its turn to false brings the fetch that was held back.
    if (!underway) void look();
  }, [look, logins, known, underway]);
  // Someone may have signed in elsewhere.
  useEffect(() => {
    const stop = qm.onPrograms(() => void look());
    return together(listen(window, "focus", look), stop);
  }, [look]);

  // Hooks have to run in the same order on every render, so this early return stays below them.
  if (!prefs) return null;
  const programs = providers.filter(({ capabilities }) => capabilities.accounts);
  const { defaults } = prefs;

  // A rejection is not caught here: it goes on to the form that called, which shows it under its
  // field.
  const add = async (program: string, name: string) => {
    const id = await qm.addAccount(program, name);
    // Fetched directly and not through look, because the new row is needed at once and rows would
    // still hold the old list here.
    const all = await qm.listAccounts();
    setRows(all);
    // A new account goes straight on to its sign-in, unless it is logged in already or is a cloud
    // one.
    setSigningIn(all.find((row) => row.id === id && !row.loggedIn && !row.cloud));
  };
  const endSignIn = () => {
    setSigningIn(undefined);
    // The program's own login is made in the program itself, which goes on after it.
    void look();
  };
  const remove = async (row: AccountRow) => {
    const { id, name, dir, agents } = row;
    const body = `Its folder stays on this computer, with its sign-in and the conversations that began there: ${dir}`;
    // With agents on it the answer is a sentence that names them.
    if (agents === 0 && !(await ask({ title: `Remove ${name}?`, body, confirm: "Remove", danger: true }))) return;
    await run(() => qm.removeAccount(id));
    if (signingIn?.id === id) setSigningIn(undefined);
    await look();
  };

  return (
    <>
      <h3>Accounts</h3>
      <p>
        Each is a login of its own, with allowances of its own. Agents that move to another one go on with their
        conversation.
      </p>
      {programs.map(({ id: program, label }) => {
        const mine = rows?.filter((row) => row.provider === program) ?? [];
        return (
          <section key={program} className="accounts" aria-label={`Accounts of ${label}`}>
            {programs.length > 1 && <h4>{label}</h4>}
            <ul>
              {mine.map((row) => (
                <AccountLine
                  key={row.id}
                  row={row}
                  busy={signingIn !== undefined}
                  onRename={async (name) => {
                    // A refused rename rejects before look is reached, and the line's form shows
                    // it.
                    await qm.renameAccount(row.id, name, program);
                    await look();
                  }}
                  onSignIn={() => setSigningIn(row)}
                  onRemove={() => void remove(row)}
                />
              ))}
            </ul>
            {signingIn?.provider === program && (
              <SignIn key={signingIn.id} row={signingIn} onLook={look} onClose={endSignIn} />
            )}
            <AddAccount onAdd={(name) => add(program, name)} />
          </section>
        );
      })}
      {programs.map(({ id: program, label }) => {
        // With fewer than two accounts there is nothing to choose, so the setting is left out. A
        // new choice is spread over the existing defaults, which keeps those of the other
        // providers.
        const mine = rows?.filter((row) => row.provider === program) ?? [];
        return (
          mine.length > 1 && (
            <SettingLine
              key={program}
              name="New agents work on"
              about={`For ${label}. You can choose another one for each agent that you hire.`}
              control={
                <Select
                  label="New agents work on"
                  value={defaults.accounts[program] ?? ""}
                  choices={mine.map((row) => ({ value: row.id, label: choiceOf(row) }))}
                  onChange={(login) => patchGroup("defaults", { accounts: { ...defaults.accounts, [program]: login } })}
                />
              }
            />
          )
        );
      })}
      {(rows?.length ?? 0) > 1 && (
        <SettingLine
          name="Move agents"
          about="Before an allowance runs out, or back again. You see who moves before anybody does."
          control={
            <Button disabled={!hired} onClick={() => open("moveAgents")}>
              Move agents…
            </Button>
          }
        />
      )}
      {question}
    </>
  );
}
