/*
 * Shows a card of slash commands grouped by source, with a text filter over them. The commands
 * come in as a prop and the only state kept is the filter text, so words, matches and groups are
 * worked out afresh on each render. A click on a row hands the command's name to onPick, without
 * the slash drawn in front of it. The cross and Escape both call onClose; the card doesn't hide
 * itself, its owner has to stop drawing it.
 */
import { useRef, useState } from "react";
import type { SlashCommand } from "../../../shared/providers";
import { useOverBox } from "../../guard/Guarded";
import { Field } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { withKeyboard } from "../../ui/keyboard";

/**
 * The order here is the order of the groups on the card. Each entry is both the heading and the
 * value a command's source must equal, so a command with a source not in this list isn't drawn
 * even when it passes the filter.
 */
const SOURCES = [
  "built-in",
  "project command",
  "project skill",
  "your command",
  "your skill",
  "plugin command",
  "plugin skill",
];

interface HelpCardProps {
  commands: readonly SlashCommand[];
  onPick(name: string): void;
  onClose(): void;
}

/** What the agent's program can be told with a "/". */
export function HelpCard({ commands, onPick, onClose }: HelpCardProps) {
  const [filter, setFilter] = useState("");
  // " Git  log" becomes ["git", "log"]: filter(Boolean) drops the empty strings that spaces at the
  // ends leave. With no words at all, every() below is true and all commands pass.
  const words = filter.toLowerCase().split(/\s+/).filter(Boolean);
  const card = useRef<HTMLElement>(null);
  useOverBox(card);
  const shown = commands.filter(({ name, description }) => {
    const text = `${name} ${description}`.toLowerCase();
    return words.every((word) => text.includes(word));
  });
  const groups = SOURCES.map((source) => ({ source, found: shown.filter((one) => one.source === source) }));
  // Judged by the groups, not by the matches, so the "Nothing matches" note agrees with what is
  // drawn.
  const any = groups.some(({ found }) => found.length > 0);

  return (
    <section ref={card} className="stack help-card" aria-label="Commands">
      <header>
        <b>Commands</b>
        <span className="fill note">Type / in the box to find one as you write. Click one to put it in the box.</span>
        <IconButton icon="cross" label="Close help" onClick={onClose} />
      </header>
      <Field
        ref={withKeyboard}
        placeholder="Filter commands…"
        aria-label="Filter commands"
        value={filter}
        onChange={setFilter}
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          event.preventDefault();
          // Keeps handlers further out from acting on the same Escape.
          event.stopPropagation();
          onClose();
        }}
      />
      <div className="help-groups fade-below">
        {groups.map(
          ({ source, found }) =>
            found.length > 0 && (
              <div key={source}>
                <h4 className="menu-head">{source}</h4>
                {found.map(({ name, description }) => (
                  <button key={name} type="button" className="menu-item" onClick={() => onPick(name)}>
                    <code>/{name}</code>
                    <span className="text-quiet text-s cut">{description}</span>
                  </button>
                ))}
              </div>
            ),
        )}
        {!any && <p className="menu-note">Nothing matches.</p>}
      </div>
    </section>
  );
}
