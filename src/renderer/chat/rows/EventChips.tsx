/*
 * Draws small note events as a row of chips, with a drawer under the row for each chip that is
 * open. The set of open ids lives in the outer component, so a chip only reports clicks and a
 * drawer only displays. One test decides whether a chip becomes a button at all, and the wording
 * of a printed line picks its colour in both places.
 */
import { useState } from "react";
import type { NoteEvent } from "../../../shared/chat";
import { clockLabel } from "../../ui/days";
import type { NoteRow } from "../row";

/**
 * Typed as a full record, so a new event kind won't compile until it has a glyph and label here.
 */
const KIND: Record<NoteEvent, { glyph: string; label: string }> = {
  monitor: { glyph: "◉", label: "Monitor" },
  interrupted: { glyph: "■", label: "Interrupted" },
  failed: { glyph: "✕", label: "Task failed" },
  command: { glyph: "⌘", label: "Command" },
  compact: { glyph: "⇲", label: "Compacted" },
  hook: { glyph: "⚑", label: "Hook" },
};

const BAD = /error|fail|refused|timeout|exception/i;
/**
 * The first group counts only at the start of a line; "200 OK" and the "up" phrases count
 * anywhere.
 */
const GOOD = /^(?:done|ok|ready|up|started|success)\b|\b200 OK\b|\b(?:is|are|now) up\b|\bup on\b/i;

/** How a line that a watched command printed reads. */
export function toneOf(line: string): "bad" | "ok" | "" {
  // Bad words win: "Server is up, 1 error" matches both patterns and reads as bad.
  if (BAD.test(line)) return "bad";
  // Trimmed because the pattern is anchored: "  done" would otherwise miss.
  return GOOD.test(line.trim()) ? "ok" : "";
}

/**
 * A time of 0 counts as no time and gives an empty label.
 */
const timeOf = (at: number) => (at ? clockLabel(at) : "");
const firstLine = (text: string) => text.split("\n")[0]!;
const isBad = ({ tone, event }: NoteRow) => tone === "bad" || event === "failed";

/** There is more to read than the chip shows. */
function opens({ lines, detail }: NoteRow): boolean {
  // Once there are lines, even an empty list, `detail` no longer counts, as the drawer then shows
  // only lines. A single "a" stays closed, while "a\nb" opens because the chip shows just "a".
  if (!lines) return Boolean(detail);
  return lines.some(({ text }) => text) && (lines.length > 1 || lines[0]!.text.includes("\n"));
}

function Chip({ chip, open, onToggle }: { chip: NoteRow; open: boolean; onToggle(): void }) {
  const { glyph, label } = KIND[chip.event ?? "command"];
  const { lines = [], text } = chip;
  // The chip previews the newest entry, cut to its first line.
  const last = firstLine(lines.at(-1)?.text ?? "");
  const name = `${label}: ${text}${last && `, ${last}`}`;
  const body = (
    <>
      <span className="glyph" aria-hidden="true">
        {glyph}
      </span>
      <span className="cut">
        {text}
        {last && <span className={toneOf(last)}> · {last}</span>}
      </span>
      {lines.length > 1 && (
        <span className="times">
          {lines.length}
          <span aria-hidden="true">×</span>
          <span className="sr"> times</span>
        </span>
      )}
    </>
  );
  const look = `inline note to-fit ev-chip ${isBad(chip) ? "bad" : ""}`;
  if (!opens(chip)) {
    return (
      <span className={`${look} plain`} role="note" aria-label={name}>
        {body}
      </span>
    );
  }
  return (
    <button type="button" className={`${look} opens`} aria-label={name} aria-expanded={open} onClick={onToggle}>
      {body}
    </button>
  );
}

function Drawer({ chip }: { chip: NoteRow }) {
  const { event = "command", at, lines, detail } = chip;
  const time = timeOf(at);
  return (
    <div className={`text-s text-muted ev-drawer ${isBad(chip) ? "bad" : ""}`}>
      <div className="caption ev-head">
        {KIND[event].label}
        {time && ` · ${time}`}
      </div>
      {lines ? (
        lines.map(({ at, text }, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines are only ever added
          <div key={i} className={`ev-line ${toneOf(text)}`}>
            <time className="text-quiet firm nums">{timeOf(at)}</time>
            <span>{text}</span>
          </div>
        ))
      ) : (
        <div className="ev-line">
          <span>{detail}</span>
        </div>
      )}
    </div>
  );
}

/** A burst of small events as a row of chips, with what the opened ones say under it. */
export function EventChips({ chips }: { chips: readonly NoteRow[] }) {
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set());
  const toggle = (id: string) =>
    setOpen((before) => {
      // React skips a render when it gets the same object back, so the change goes into a copy.
      const after = new Set(before);
      // `delete` returns false when the id wasn't there, which means the chip was closed and now
      // opens.
      if (!after.delete(id)) after.add(id);
      return after;
    });
  return (
    <div className="msg events">
      <div className="wraps gap-s ev-row">
        {chips.map((chip) => (
          <Chip key={chip.id} chip={chip} open={open.has(chip.id)} onToggle={() => toggle(chip.id)} />
        ))}
      </div>
      {chips.map((chip) => open.has(chip.id) && <Drawer key={chip.id} chip={chip} />)}
    </div>
  );
}
