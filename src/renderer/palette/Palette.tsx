/*
 * Shows a dialog in which a typed line filters one agent's commands and runs the chosen one. The
 * line is split by readCommand: its first word narrows the list, the rest becomes the arguments.
 * The list mixes the program's own commands, which are fetched when the dialog opens, with entries
 * of the office that carry an act of their own. Picking a program command waits for onRun and then
 * closes; picking an office entry closes first and then acts.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { solveConflicts } from "../../shared/code";
import type { RemoteState } from "../../shared/events";
import type { SlashCommand } from "../../shared/providers";
import { tellAgent } from "../state/agentActions";
import { askRemote } from "../state/remote";
import { MenuItem } from "../ui/Controls";
import { withKeyboard } from "../ui/keyboard";
import { lookUp } from "../ui/lookUp";
import { Modal } from "../ui/Modal";
import { qm } from "../ui/qm";
import { run as runRequest } from "../ui/toasts";
import { remoteCommands } from "./remoteCommands";
import "./overlays.css";

interface PaletteProps {
  agentId: string;
  agentName: string;
  /** Only for a program that can be steered from a phone. */
  remote?: RemoteState;
  /** Of an agent with a branch of its own. */
  base?: string;
  onClose(): void;
  onRun(name: string, args: string): Promise<void>;
}

/**
 * The limit applies after filtering, so a command beyond the first twelve is reached by typing
 * part of it.
 */
const MOST = 12;

/** The first word finds a command, the rest goes along with it. */
export function readCommand(text: string): { word: string; args: string } {
  // One optional slash and a single blank after the word are swallowed; further blanks and line
  // breaks stay in args. Text that starts with a blank has an empty word, so "  focus" does not
  // filter the list. The pattern fits every string, and the defaults are there for the types.
  const [, word = "", args = ""] = /^\/?(\S*)\s?([\s\S]*)$/.exec(text) ?? [];
  return { word: word.toLowerCase(), args };
}

/** The commands of one agent's program. */
export function Palette({ agentId, agentName, remote, base, onClose, onRun }: PaletteProps) {
  // Undefined means still loading, an empty list means there is nothing to show. A failed lookup
  // sets the empty list so that the loading note goes away.
  const [listed, setListed] = useState<SlashCommand[]>();
  const [text, setText] = useState("");
  const [at, setAt] = useState(0);

  useEffect(() => lookUp(() => qm.listCommands(agentId), setListed, { fail: () => setListed([]) }), [agentId]);

  const verbs = (remote ? remoteCommands(agentName, remote) : []).map(({ action, ...verb }) => ({
    ...verb,
    act: () => askRemote(agentId, action),
  }));
  const solve = base && {
    name: "solve-conflicts",
    description: `After a merge conflict: have ${agentName} merge ${base} into its branch and solve it`,
    act: () => void runRequest(() => tellAgent(agentId, solveConflicts(base), true)),
  };
  const { word, args } = readCommand(text);
  // Gives an office entry the shape of a listed command. Its args are off, since act takes none.
  const own = (verb: (typeof verbs)[number]) => ({ ...verb, source: "office", args: false });
  // The order decides what the cut to MOST drops: remote control stays on top, and solving
  // conflicts comes after the program's commands.
  const entries: (SlashCommand & { act?(): void })[] = [
    ...verbs.map(own),
    ...(listed ?? []),
    ...(solve ? [own(solve)] : []),
  ];
  // Matches name and description alike, anywhere in the text. An empty word is part of every
  // string, so an empty field lists the first entries.
  const shown = entries
    .filter(({ name, description }) => `${name}\n${description}`.toLowerCase().includes(word))
    .slice(0, MOST);

  // A ref changes at once, while state would still hold the old value for a second Enter that
  // arrives before the next render.
  const running = useRef(false);
  const run = async (entry: (typeof shown)[number] | undefined) => {
    // A command takes a moment to be typed; a second Enter would type it again.
    if (!entry || running.current) return;
    running.current = true;
    if (!entry.act) await onRun(entry.name, entry.args ? args : "");
    // Closing comes before act, so that whatever act opens or focuses comes after this dialog has
    // been told to go.
    onClose();
    entry.act?.();
  };

  const onKeyDown = (event: KeyboardEvent) => {
    // With nothing shown the upper bound is -1, and the outer max keeps the mark at 0. With three
    // rows it stops at 2 instead of wrapping around.
    if (event.key === "ArrowDown") setAt(Math.max(0, Math.min(shown.length - 1, at + 1)));
    else if (event.key === "ArrowUp") setAt(Math.max(0, at - 1));
    else if (event.key === "Enter") void run(shown[at]);
    else return;
    // Reached only for the three keys handled above; others return early and keep working in the
    // field.
    event.preventDefault();
  };

  return (
    <Modal label={`Commands for ${agentName}`} className="stack palette" onClose={onClose}>
      <input
        ref={withKeyboard}
        role="combobox"
        aria-label="Command"
        aria-expanded="true"
        aria-controls="palette-list"
        aria-activedescendant={shown[at] && `palette-${at}`}
        placeholder={`Command for ${agentName}, e.g. review focus on auth`}
        autoComplete="off"
        spellCheck={false}
        value={text}
        onChange={(event) => {
          // Only a changed first word can change the matches, so typing arguments leaves the
          // marked row where it is.
          if (readCommand(event.target.value).word !== word) setAt(0);
          setText(event.target.value);
        }}
        onKeyDown={onKeyDown}
      />
      <div id="palette-list" role="listbox" aria-label="Commands">
        {shown.map((entry, i) => (
          <MenuItem
            key={`${entry.source} ${entry.name}`}
            id={`palette-${i}`}
            role="option"
            tabIndex={-1}
            aria-selected={i === at}
            onPointerMove={() => setAt(i)}
            onClick={() => void run(entry)}
          >
            <span className="mono">/{entry.name}</span>
            <span className="text-muted text-s fill cut about">{entry.description}</span>
            <span className="end">{entry.source}</span>
          </MenuItem>
        ))}
        {listed && !shown.length && <p className="note">No matching command.</p>}
        {!listed && !shown.length && <p className="note">Loading…</p>}
      </div>
    </Modal>
  );
}
