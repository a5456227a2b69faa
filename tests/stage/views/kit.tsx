/*
 * Shows the shared interface pieces outside the app, so that their looks and their keyboard
 * behaviour can be seen without any agent. Kit lays out buttons, menus, fields, pills and icons on
 * one page, Closable holds a dialog, and Opening holds a field that appears on demand. Each keeps
 * its own state with hooks and needs no answers from the stage. Toasts are raised from a scene's
 * play step through toast(), and show up because the view renders Toasts itself.
 */
import { useState } from "react";
import { BasePicker } from "../../../src/renderer/ui/BasePicker";
import { Button, Check, Keys, Labelled, Segments, Spinner } from "../../../src/renderer/ui/Controls";
import { IconButton, OutlineIcon } from "../../../src/renderer/ui/Icons";
import { Identicon } from "../../../src/renderer/ui/Identicon";
import { ICONS, type IconName } from "../../../src/renderer/ui/icons";
import { withKeyboard } from "../../../src/renderer/ui/keyboard";
import { DialogHead, Modal, useConfirm } from "../../../src/renderer/ui/Modal";
import { MenuButton } from "../../../src/renderer/ui/Popup";
import { Toasts } from "../../../src/renderer/ui/Toasts";
import { toast } from "../../../src/renderer/ui/toasts";
import type { Scene } from "../stage";

/**
 * Stands in where a control needs a handler but the page has nothing to do, so pressing such a
 * control changes nothing outside the control itself.
 */
const nothing = () => {};

/**
 * The icon grid at the bottom is drawn from the keys of ICONS, so a new icon turns up there
 * without a change here. The cast is needed because Object.keys is typed as plain strings. The
 * branch picker gets its three branches from an async load, as it would from a real request, but
 * the list is fixed.
 */
function Kit() {
  // The permission segments are controlled: the value must be one of the three choices, "ask",
  // "edit" or "plan", and picking one comes back through setMode to move the mark. The checks and
  // radios beside them start from defaultChecked instead and keep no state here.
  const [mode, setMode] = useState("ask");
  // The hook gives a function that asks and the element that shows the question. Both are needed:
  // the Discard button calls ask, and the question has to be rendered near the end of the page for
  // the dialog to appear. The promise from ask is dropped, since nothing is really discarded.
  const [ask, question] = useConfirm();
  return (
    <div style={{ height: "100%", overflow: "auto", padding: 24, background: "var(--panel)" }}>
      <div style={{ display: "grid", gap: 20, maxWidth: 880 }}>
        <div style={{ display: "flex", gap: 8, alignItems: "center", flexWrap: "wrap" }}>
          <button type="button" className="btn primary">
            Allow
          </button>
          <button type="button" className="btn">
            Deny
          </button>
          <button
            type="button"
            className="btn danger"
            onClick={() =>
              void ask({
                title: "Discard the changes?",
                body: "They are gone for good.",
                confirm: "Discard",
                danger: true,
              })
            }
          >
            Discard…
          </button>
          <button type="button" className="btn quiet">
            Quiet
          </button>
          <button type="button" className="btn link">
            A link
          </button>
          <button type="button" className="btn small">
            Small
          </button>
          <button type="button" className="btn primary" disabled>
            Disabled
          </button>
          <IconButton icon="grid" label="Grid" tip="Show every agent at once" onClick={nothing} />
          <IconButton icon="todo" label="Todos 2" tip="2 todos need you" badge={2} onClick={nothing} />
          <IconButton icon="gear" label="Settings" tip="Settings" alert onClick={nothing} />
          <IconButton icon="panel" label="Panel" tip="Panel" pressed onClick={nothing} />
          <MenuButton
            label="More"
            entries={[
              { label: "Rename", icon: "pencil", onPick: nothing },
              { label: "Clone", icon: "clone", onPick: nothing },
              null,
              { label: "Remove…", icon: "trash", bad: true, onPick: nothing },
            ]}
          >
            More <OutlineIcon name="chevron" size={12} />
          </MenuButton>
          <BasePicker
            label="Branch from"
            value="main"
            note="The agent works on its own branch, started from this one."
            load={async () => ({
              branches: [
                { name: "main", kind: "local", checkedOut: true },
                { name: "feature/a-rather-long-branch-name-for-a-list", kind: "local", checkedOut: false },
                { name: "origin/main", kind: "remote", checkedOut: false },
              ],
            })}
            onPick={nothing}
          />
        </div>
        <div style={{ display: "grid", gridTemplateColumns: "1fr 1fr 1fr", gap: 16 }}>
          <Labelled label="Name" note="At most 20 characters">
            <input className="field" placeholder="ann" />
          </Labelled>
          <Labelled label="Model">
            <select className="field" defaultValue="opus">
              <option value="">Default model</option>
              <option value="opus">Opus</option>
              <option value="sonnet">Sonnet</option>
            </select>
          </Labelled>
          <Labelled label="Budget" wrong="A budget is a number above 0.">
            <input className="field" defaultValue="-3" aria-invalid />
          </Labelled>
        </div>
        <div style={{ display: "flex", gap: 16, alignItems: "center", flexWrap: "wrap" }}>
          <Segments
            label="Permission mode"
            value={mode}
            onChange={setMode}
            choices={[
              { value: "ask", label: "Ask first" },
              { value: "edit", label: "Edit automatically", hint: "Edits files without asking" },
              { value: "plan", label: "Plan" },
            ]}
          />
          <Check label="Works in the folder itself" note="No branch of its own" defaultChecked onChange={nothing} />
          <Check type="radio" name="r" label="One" defaultChecked onChange={nothing} />
          <Check type="radio" name="r" label="Other" onChange={nothing} />
        </div>
        <div style={{ display: "flex", gap: 10, alignItems: "center", flexWrap: "wrap" }}>
          <span className="pill ask">allow?</span>
          <span className="pill work">implementing</span>
          <span className="pill ok">finished</span>
          <span className="pill bad">failed</span>
          <span className="pill">idle</span>
          <span className="count">3</span>
          <span className="count done">1</span>
          <span className="count plain">20</span>
          <Keys combo="Mod+K" />
          <Keys combo="Enter" />
          <Spinner label="Loading" />
          {["shop", "quillmoor", "ann", "bob", "cleo", "dev"].map((name) => (
            <Identicon key={name} name={name} size={28} />
          ))}
        </div>
        <div style={{ display: "flex", flexWrap: "wrap", gap: 10, color: "var(--muted)" }}>
          {(Object.keys(ICONS) as IconName[]).map((name) => (
            <span key={name} style={{ width: 58, textAlign: "center", fontSize: 10 }}>
              <OutlineIcon name={name} size={20} />
              <br />
              {name}
            </span>
          ))}
        </div>
      </div>
      {question}
      <Toasts />
    </div>
  );
}

/**
 * The dialog starts open and has no way back once closed; mount the scene again to see it anew.
 * Toasts sits outside the condition, so a message stays on the page when the dialog goes.
 */
function Closable() {
  const [open, setOpen] = useState(true);
  // Shared by the modal, its head and the Cancel button, so the ways of closing end in the same
  // state. The Hire button has no handler and leaves the dialog open.
  const close = () => setOpen(false);
  return (
    <>
      {open && (
        <Modal label="Keyboard shortcuts" onClose={close}>
          <DialogHead title="Keyboard shortcuts" onClose={close} />
          <p style={{ padding: 16 }}>What a dialog holds.</p>
          <div className="dialog-foot">
            <button type="button" className="btn" onClick={close}>
              Cancel
            </button>
            <button type="button" className="btn primary">
              Hire
            </button>
          </div>
        </Modal>
      )}
      <Toasts />
    </>
  );
}

/** Its field opens by a press, or a while after one. */
function Opening() {
  // The second field is mounted only while this is true. Each opening after a close therefore
  // makes a new input, and React hands that element to the withKeyboard ref again.
  const [open, setOpen] = useState(false);
  // Calling this while the field is already open changes no state, so the input is not mounted a
  // second time and keeps its text.
  const show = () => setOpen(true);
  // There are two ways in. Enter in the first field opens at once, inside the key event; the Later
  // button opens 200 ms after the press, when that event is long over. Escape is heard on the
  // surrounding div because key events bubble, so it closes from whichever control inside has the
  // focus.
  return (
    <div className="across" style={{ padding: 24 }} onKeyDown={({ key }) => key === "Escape" && setOpen(false)}>
      <input className="field" aria-label="Elsewhere" onKeyDown={({ key }) => key === "Enter" && show()} />
      <Button onClick={() => setTimeout(show, 200)}>Later</Button>
      {open && <input ref={withKeyboard} className="field" aria-label="Opened" />}
    </div>
  );
}

/**
 * A scene without a play step, such as "opening", stays as first rendered until somebody uses it.
 */
export const scenes: Record<string, Scene> = {
  opening: { view: () => <Opening /> },
  all: {
    view: () => <Kit />,
    // Raises one message without a kind and one marked "ok", so both styles can be compared next
    // to each other.
    play() {
      toast("No such agent.");
      toast("Saved the conversation.", "ok");
    },
  },
  dialog: {
    view: () => <Closable />,
    // Raised while the dialog is open, to show how a message and a modal are stacked.
    play: () => toast("Above the dialog."),
  },
};
