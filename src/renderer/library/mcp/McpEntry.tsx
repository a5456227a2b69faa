/*
 * Edits one server entry as JSON text, and tests, saves or removes it through qm. The fields show
 * the kept draft if there is one, or else the entry as it was loaded; each edit goes into the
 * draft. A digest travels with the draft and is sent on saving, and a refused save fetches the
 * entry again so that the next try carries the new digest. Where a server needs confirming, a test
 * first shows what would run and starts only after that.
 */
import { useEffect, useState } from "react";
import { errText } from "../../../bridge/errors";
import type { EntryDescription, EntryToSave, ProbeResult, ShownEntry } from "../../../shared/mcp/connection";
import { type McpServerRow, needsConfirm } from "../../../shared/mcp/servers";
import { counted } from "../../../shared/words";
import { useFolder } from "../../state/projects";
import { Button, DangerButton, Field, Labelled, MainButton, Segments, TextField, Wrong } from "../../ui/Controls";
import { comesBack, withKeyboard } from "../../ui/keyboard";
import { lookUp } from "../../ui/lookUp";
import { qm } from "../../ui/qm";
import { useAttempt } from "../../ui/useAttempt";
import { type EntryDraft, keepDraft, NEW_ENTRY, useDraft } from "./entryDrafts";
import { ConfirmRun, ProbeLine } from "./McpBits";

interface McpEntryProps {
  /** Missing for a new server. */
  server?: McpServerRow;
  /**
   * Gets the id that the save returned, which need not be the one that was open.
   */
  onSaved(id: string): void;
  onRemoved(): void;
}

/**
 * The one action under way. While it is set, the buttons for testing, saving and removing are
 * disabled, and its value picks the label that shows progress.
 */
type Action = "test" | "save" | "remove";

/**
 * Half-typed text makes the parser throw and counts as false. A bare 42 or "text" parses, but its
 * type isn't "object", so it is turned down too.
 */
function isJson(text: string): boolean {
  try {
    return typeof JSON.parse(text) === "object";
  } catch {
    return false;
  }
}

/** A server's entry as its file has it, to change, test, save and remove. Built afresh for each server. */
export function McpEntry({ server, onSaved, onRemoved }: McpEntryProps) {
  const id = server?.id;
  const folder = useFolder();
  // A new server has no id, so its draft is kept under undefined.
  const draft = useDraft(id);
  const [shown, setShown] = useState<ShownEntry>();
  const [probe, setProbe] = useState<ProbeResult>();
  const [busy, setBusy] = useState<Action>();
  const [removing, setRemoving] = useState(false);
  const [waiting, setWaiting] = useState<EntryDescription>();
  const { error, setError, attempt } = useAttempt();
  // A new server has no entry to fetch. For the others, what lookUp returns is handed to React as
  // the effect's cleanup.
  useEffect(() => {
    if (id === undefined) return undefined;
    return lookUp(() => qm.library.mcpEntry(id), setShown, { fail: (failure) => setError(errText(failure)) });
  }, [id, setError]);

  // Until the entry arrives, the name comes from the row and the JSON is empty.
  const loaded: EntryDraft = server
    ? { ...NEW_ENTRY, name: shown?.name ?? server.name, json: shown?.json ?? "", digest: shown?.digest }
    : NEW_ENTRY;
  // A draft replaces the loaded values as a whole, its digest included: begunOn belongs to the
  // entry the draft was begun on, even if a newer one is shown by now.
  const { name, json, target, digest: begunOn } = draft ?? loaded;
  // An existing entry stays read-only until its lookup says otherwise; a new one can be edited at
  // once.
  const editable = server ? (shown?.editable ?? false) : true;
  const masked = shown?.masked ?? true;
  const valid = isJson(json);
  const changed = name !== loaded.name || json !== loaded.json;
  const edit = (change: Partial<EntryDraft>) => {
    // The change is laid over what the fields show, so the first keystroke takes the loaded digest
    // along into the new draft.
    const next = { name, json, target, digest: begunOn, ...change };
    // Typing "ab" over a loaded "a" keeps a draft; going back to "a" drops it, and the fields
    // follow the loaded entry again.
    const same = next.name === loaded.name && next.json === loaded.json && next.target === loaded.target;
    keepDraft(id, same ? undefined : next);
    // A test result speaks for the JSON it was made with, so new JSON clears it; a new name
    // doesn't.
    if (change.json !== undefined) setProbe(undefined);
  };

  const doing = async (action: Action, work: () => Promise<unknown>) => {
    setBusy(action);
    await attempt(work);
    setBusy(undefined);
  };
  // Tests the text in the field, saved or not. The digest is passed only after a confirmation.
  const start = (digest?: string) =>
    doing("test", async () => setProbe(await qm.library.testMcp({ id, json, digest })));
  // A new server, or one that needsConfirm lets through, starts at once. Any other is only
  // described here, and ConfirmRun goes on from there.
  const test = () => {
    if (!server || !needsConfirm(server)) return void start();
    void doing("test", async () => setWaiting(await qm.library.mcpDescribe({ id, json })));
  };
  /** It may say something else by now: a second try goes over what the first was refused for. */
  const lookAgain = async (refusal: unknown): Promise<never> => {
    // The user's text is kept, but with the digest of the entry as it is now, so saving again
    // isn't held to the old one.
    if (id !== undefined) {
      const now = await qm.library.mcpEntry(id);
      setShown(now);
      keepDraft(id, { name, json, target, digest: now.digest });
    }
    // Thrown on, so that the save still counts as failed: the draft isn't dropped and onSaved
    // isn't called.
    throw refusal;
  };
  const save = () =>
    doing("save", async () => {
      // An existing entry is found by its id; a new one needs to be told where to go.
      const place: Partial<EntryToSave> = server ? { id } : { target, folder: folder ?? undefined };
      const saved = await qm.library.saveMcp({ ...place, name: name.trim(), json, digest: begunOn }).catch(lookAgain);
      // Reached only after a successful save, so a failed one leaves the draft as it was or with
      // its renewed digest.
      keepDraft(id, undefined);
      // The same row shows what its file has now.
      if (saved.id === id) setShown(await qm.library.mcpEntry(id));
      onSaved(saved.id);
    });
  const remove = () =>
    doing("remove", async () => {
      // The button for this is drawn only when there is a server, so the id is set.
      await qm.library.removeMcp(id!);
      keepDraft(id, undefined);
      onRemoved();
    });
  const revert = () => {
    // Without a draft the fields fall back to the loaded entry; the error and the test result
    // belonged to the dropped text and go with it.
    keepDraft(id, undefined);
    setError("");
    setProbe(undefined);
  };

  return (
    <section className="gap-l stack mcp-entry">
      {server && <h4>The entry</h4>}
      <Labelled label="Name">
        <Field
          ref={!server ? withKeyboard : undefined}
          placeholder={server ? undefined : "for example supabase"}
          value={name}
          disabled={!editable}
          onChange={(name) => edit({ name })}
        />
      </Labelled>
      {server ? (
        <p className="breaks note in-file">
          In <code title={shown?.file ?? server.path}>{shown?.file ?? server.path}</code>
          {server.project && <> · {server.project}</>}
        </p>
      ) : (
        <div className="labelled">
          <span className="name">Where it is kept</span>
          <Segments
            label="Where it is kept"
            value={target}
            choices={[
              { value: "claude", label: "Everywhere (~/.claude.json)" },
              ...(folder ? [{ value: "project", label: "This project (.mcp.json)" } as const] : []),
              { value: "agy", label: "agy CLI" },
            ]}
            onChange={(value) => edit({ target: value })}
          />
          {!folder && <span className="note">Open a project to keep it in its .mcp.json</span>}
          {target === "project" && (
            <span className="note">
              Agents in a worktree get it once you commit that file. Merges don’t wait for that.
            </span>
          )}
        </div>
      )}
      <Labelled label="Entry (JSON)" note={checkLine(valid, masked)}>
        <TextField
          className="code"
          rows={12}
          spellCheck={false}
          readOnly={!editable}
          value={json}
          onChange={(json) => edit({ json })}
        />
      </Labelled>
      <Wrong>{error}</Wrong>
      {server && waiting && (
        <ConfirmRun
          key={waiting.digest}
          name={server.name}
          file={shown?.file ?? server.path}
          about={waiting}
          onRun={() => {
            // Closes the question first. The digest still comes from the description that was on
            // screen when the button was pressed, which ties the run to what was read.
            setWaiting(undefined);
            void start(waiting.digest);
          }}
          onCancel={() => setWaiting(undefined)}
        />
      )}
      {probe && <ProbeLine probe={probe} />}
      {probe?.status === "connected" && (
        <p className="note">Connected: {counted(probe.tools.length, "tool")}. Save, then open Tools to read them.</p>
      )}
      <div className="choices">
        <Button disabled={!valid || busy !== undefined} onClick={test}>
          {busy === "test" ? "Connecting…" : "Test connection"}
        </Button>
        {editable && (
          <MainButton
            disabled={!valid || busy !== undefined || !name.trim() || (server !== undefined && !changed)}
            onClick={save}
          >
            {busy === "save" ? "Saving…" : "Save"}
          </MainButton>
        )}
        {server && editable && changed && <Button onClick={revert}>Revert</Button>}
        {server && editable && (
          <span className="beside at-end">
            {removing ? (
              <>
                <DangerButton disabled={busy !== undefined} onClick={remove}>
                  Yes, remove it
                </DangerButton>
                <Button ref={withKeyboard} onClick={() => setRemoving(false)}>
                  Cancel
                </Button>
              </>
            ) : (
              <button ref={comesBack} type="button" className="btn danger soft" onClick={() => setRemoving(true)}>
                Remove…
              </button>
            )}
          </span>
        )}
      </div>
      <p className="note">
        {editable
          ? "Saved straight into the file; the old text is kept beside it as .qm-bak. Nothing is started until you press Test connection."
          : "This list is read only here."}
      </p>
    </section>
  );
}

/**
 * Validity comes first; the words about hidden values appear only once the text parses.
 */
function checkLine(valid: boolean, masked: boolean): string {
  if (!valid) return "Not valid JSON yet";
  return masked
    ? "✓ valid JSON · a value shown as •••••••• is kept as it is unless you type over it"
    : "✓ valid JSON · this entry comes with the project, so its values are shown whole";
}
