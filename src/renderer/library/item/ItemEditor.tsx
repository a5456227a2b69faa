/*
 * Edits a library item as a draft that lives in the showing store, not in the component. Each
 * field writes its change to the store and is drawn again from there, so a save can read the
 * newest words at the moment it starts. Saving asks the person if the item was changed elsewhere,
 * then closes the editor, or keeps it open when typing went on meanwhile. At the end the list of
 * items is loaded again.
 */
import { type KeyboardEvent, useContext, useState } from "react";
import type { ItemWords } from "../../../shared/library/items";
import { AskContext } from "../../ui/AskContext";
import { Button, Field, Keys, Labelled, MainButton, TextField } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import { run, toast } from "../../ui/toasts";
import { loadItems, useLibrary } from "../known";
import { type ItemDraft, show, useLeaveDraft, useShowing } from "../showing";
import "./editor.css";

const ABOUT = {
  skill: "A skill is a folder an agent loads when its work needs it. A playbook says which agents get it, and when.",
  instruction: "An instruction is told to agents as written. A playbook says which agents, and when.",
  prompt: "A prompt is text an agent reads when its work calls for it. A playbook says which agents, and when.",
};

/** An agent judges its work by the line: a longer one is saved, but hardly read. */
const LINE = 160;

/**
 * Takes the draft from the store at the time of the call, so changes in quick succession don't
 * undo each other. Each change makes a new object, and useSave relies on that to notice typing.
 * Without a draft nothing happens, so a late change can't bring back a closed editor.
 */
function write(words: Partial<ItemWords>): void {
  const { draft } = useShowing.getState();
  if (draft) show({ draft: { ...draft, ...words } });
}

/**
 * Spaces alone count as empty. The description isn't asked for, so an item can be saved without
 * one.
 */
const isWhole = ({ name, body }: ItemDraft): boolean => name.trim() !== "" && body.trim() !== "";

/** Saves the draft; the person decides where the file was changed meanwhile. */
function useSave(): () => Promise<void> {
  const ask = useContext(AskContext);
  return async () => {
    const { draft } = useShowing.getState();
    if (!draft || !isWhole(draft)) return;
    let answer = await qm.library.save(draft);
    // It is a loop because the item can change again while the question is open. Each refusal
    // brings what is there now, and the next try sends that as opened: the person has agreed to
    // replace that state and no later one.
    while ("changed" in answer) {
      const over = await ask({
        title: `${draft.name} has changed since you opened it`,
        body: "Another program or window wrote it. Saving yours takes the place of what is there now.",
        confirm: "Save mine",
        danger: true,
      });
      // A no ends the save and leaves the draft in the editor as it was.
      if (!over) return;
      answer = await qm.library.save({ ...draft, opened: answer.changed });
    }
    const { id, name } = answer.saved;
    // The words that were sent, not those typed since, as they are what the saved item now holds.
    const opened = { name: draft.name, description: draft.description, body: draft.body };
    // Same object means nothing was typed. If "Plan" was sent and "Plan B" typed meanwhile, the
    // editor stays with "Plan B", gets the saved id and has "Plan" as opened, so the next save
    // goes to the same item. A draft that was dropped meanwhile stays dropped.
    const { draft: now } = useShowing.getState();
    // What was typed while it was saved is the next change.
    if (now === draft) show({ draft: undefined, open: id });
    else if (now) show({ draft: { ...now, id, opened } });
    toast(`Saved ${name}.`, "ok");
    // A new item is missing from the list until this is done, and the reader can't show its page
    // before.
    await loadItems();
  };
}

/** Writes an instruction, a prompt or an item that is there. */
export function ItemEditor({ draft }: { draft: ItemDraft }) {
  const { id, kind, name, description, body } = draft;
  const leave = useLeaveDraft();
  const store = useSave();
  const [saving, setSaving] = useState(false);
  const isOurs = useLibrary(({ items }) => items.some((item) => item.id === id && item.source === "built-in"));
  const ready = isWhole(draft) && !saving;

  const save = async () => {
    // While this is set, ready is false, so neither the button nor the shortcut starts a second
    // save.
    setSaving(true);
    await run(store);
    setSaving(false);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // During composition Escape belongs to the input method. Otherwise the key is stopped here, so
    // that handlers further out don't act on it as well.
    if (event.key === "Escape" && !event.nativeEvent.isComposing) {
      event.preventDefault();
      event.stopPropagation();
      void leave();
    } else if (event.key === "Enter" && (event.metaKey || event.ctrlKey)) {
      event.preventDefault();
      if (ready) void save();
    }
  };

  // The counter for the description only warns: past 160 it is marked, while the field takes up to
  // 500. Tokens are estimated at four characters each and rounded up, so 401 characters show as
  // 101.
  return (
    <div ref={withKeyboard} className="stack item-editor" role="group" aria-label="Edit item" onKeyDown={onKeyDown}>
      <header>
        <h3>{id ? `Edit ${name || id}` : `New ${kind}`}</h3>
        <span className="tag">{kind}</span>
        <p>{ABOUT[kind]}</p>
      </header>
      {isOurs && (
        <p className="editor-note">
          This text is the app's own. It comes back when the app starts again: to keep yours, write a new instruction.
        </p>
      )}
      <Labelled label="Name">
        <Field aria-label="Item name" maxLength={100} value={name} onChange={(name) => write({ name })} />
      </Labelled>
      <Labelled
        label={
          <>
            When to use it
            <span className={`counter ${description.length > LINE ? "over" : ""}`}>
              {description.length} / {LINE}
            </span>
          </>
        }
        note='One line an agent judges its work against, such as "before committing" or "when a test fails".'
      >
        <Field
          aria-label="Item description"
          maxLength={500}
          placeholder="before committing"
          value={description}
          onChange={(description) => write({ description })}
        />
      </Labelled>
      <Labelled
        className="fill text"
        label={
          <>
            Text an agent reads <span className="counter">Markdown · ≈{Math.ceil(body.length / 4)} tokens</span>
          </>
        }
      >
        <TextField aria-label="Item text" rows={10} value={body} onChange={(body) => write({ body })} />
      </Labelled>
      <footer>
        <MainButton disabled={!ready} onClick={save}>
          Save
        </MainButton>
        <Button onClick={() => show({ draft: undefined })}>Cancel</Button>
        <span className="at-end note">
          <Keys combo="Mod+Enter" /> saves · <Keys combo="Esc" /> cancels
        </span>
      </footer>
    </div>
  );
}
