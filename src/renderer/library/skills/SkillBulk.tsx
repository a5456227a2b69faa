import { useMemo, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import { sizeText } from "../../../shared/amounts";
import type { ListedItem } from "../../../shared/library/items";
import type { SkillCandidate } from "../../../shared/library/skills";
import { Button, Check, DangerButton, MainButton, QuietButton, SearchField } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { List, Row } from "../../ui/List";
import { usePicks } from "../../ui/picks";
import { Callout } from "../Callout";
import { spineColour } from "../libraryShelf";
import { Spine } from "./SkillShelf";
import { importable, shelfGroups } from "./skillGroups";
import "./bulk.css";

export interface BulkResult {
  text: string;
  bad?: boolean;
}

interface SkillBulkProps {
  /** Found skills come in, or the library's go out; another mode is another screen. */
  mode: "add" | "remove";
  items: readonly ListedItem[];
  found: readonly SkillCandidate[];
  /** The key of the row that is being read. */
  open?: string;
  onOpen(key: string): void;
  onBack(): void;
  onAdd(dirs: string[]): Promise<BulkResult>;
  onRemove(ids: string[]): Promise<BulkResult>;
}

interface BulkRow {
  /** A found skill's folder, or an item's id. */
  key: string;
  name: string;
  about: string;
  item?: ListedItem;
}

const WORDS = {
  add: {
    title: "Import skills from device",
    about: "Only skills the library does not hold yet · added as links",
    none: "Nothing new on this computer: everything found is in the library already.",
    hint: "Skills the library holds already, as a link or a copy, are not listed. A skill found in two places is one row.",
  },
  remove: {
    title: "Remove skills",
    about: "What the library holds now",
    none: "Nothing matches.",
    hint: "Tick the skills to remove.",
  },
};
const SECONDS = { ok: 3, bad: 6 };

function rowsOf({ mode, items, found }: SkillBulkProps, find: string): BulkRow[] {
  if (mode === "add") {
    return importable(items, found, find).map(({ name, candidate, also }) => {
      const about = also.length > 0 ? `${candidate.source} · also ${also.join(", ")}` : candidate.source;
      return { key: candidate.dir, name, about };
    });
  }
  const byId = new Map(items.map((item) => [item.id, item]));
  const rows = shelfGroups(items, [], find).flatMap((group) => group.rows);
  return rows.map(({ key, name, fact }) => {
    const item = byId.get(key)!;
    return { key, name, about: `${item.place ? "link" : "copy"} · ${fact}`, item };
  });
}

/** What removing these does. */
function effectOf(rows: readonly Pick<BulkRow, "item">[]): string {
  const copies = rows.filter(({ item }) => !item?.place);
  const links = rows.length - copies.length;
  const freed = copies.reduce((sum, { item }) => sum + (item?.size?.bytes ?? 0), 0);
  const [linked, copied] = [links === 1, copies.length === 1];
  const parts = [
    links > 0 &&
      `${links} ${linked ? "link is" : "links are"} unlinked, ${linked ? "its folder stays" : "their folders stay"}`,
    copies.length > 0 &&
      `${copies.length} ${copied ? "copy is" : "copies are"} deleted from the library${freed > 0 ? ` (frees ${sizeText(freed)})` : ""}`,
  ];
  return parts.filter(Boolean).join(". ");
}

/** Many skills at once: ticked ones come into the library, or leave it. */
export function SkillBulk(props: SkillBulkProps) {
  const { mode, items, found, open, onOpen, onBack, onAdd, onRemove } = props;
  const [find, setFind] = useState("");
  // Of the same lists the same rows, however often they are ticked.
  const rows = useMemo(() => rowsOf({ mode, items, found } as SkillBulkProps, find), [mode, items, found, find]);
  const picks = usePicks(rows.map(({ key }) => key));
  /** The picks that the person said yes to: any other pick asks again. */
  const [sure, setSure] = useState<ReadonlySet<string>>();
  const [busy, setBusy] = useState(false);
  const [result, setResult] = useState<BulkResult & { at: DOMRect }>();
  const button = useRef<HTMLButtonElement>(null);

  const words = WORDS[mode];
  const picked = rows.filter(({ key }) => picks.picked.has(key));
  const count = picked.length;
  const all = rows.length > 0 && count === rows.length;
  const isSure = sure === picks.picked && count > 0;

  const search = (text: string) => {
    setFind(text);
    setSure(undefined);
  };
  const act = async () => {
    const at = button.current!.getBoundingClientRect();
    setBusy(true);
    const keys = picked.map(({ key }) => key);
    const done = await (mode === "add" ? onAdd : onRemove)(keys).catch((error) => ({
      text: errText(error),
      bad: true,
    }));
    setBusy(false);
    picks.clear();
    setSure(undefined);
    setResult({ ...done, at });
  };

  return (
    <section className="tall stack bulk" aria-label="Skills in bulk">
      <header>
        <QuietButton onClick={onBack}>
          <OutlineIcon name="back" size={13} /> Back to skills
        </QuietButton>
        <h3>{words.title}</h3>
        <p className="note">{words.about}</p>
      </header>
      <div className="ruled across bulk-bar">
        <Check
          aria-label="Select all"
          label={`Select all (${rows.length})`}
          checked={all}
          disabled={rows.length === 0}
          onChange={(on) => picks.only(on ? rows.map(({ key }) => key) : [])}
        />
        <SearchField label="Find" value={find} onChange={search} />
        <span className="text-s unwrapped faint num">{count} selected</span>
      </div>
      {rows.length === 0 ? (
        <p className="fill shelf-hint">{words.none}</p>
      ) : (
        <List label={words.title}>
          {rows.map(({ key, name, about, item }) => (
            <Row
              key={key}
              aria-label={`Open ${name}`}
              aria-pressed={key === open}
              name={name}
              about={about}
              mark={<Spine colour={spineColour(name)} />}
              end={item?.size && <span className="num size">{sizeText(item.size.bytes)}</span>}
              open={key === open}
              pick={picks.of(key, name)}
              onOpen={() => onOpen(key)}
            />
          ))}
        </List>
      )}
      <footer>
        <div className="choices">
          {mode === "add" ? (
            <MainButton ref={button} disabled={count === 0 || busy} onClick={act}>
              Add {count} {count === 1 ? "as a link" : "as links"}
            </MainButton>
          ) : (
            <DangerButton
              ref={button}
              disabled={count === 0 || busy}
              // The second half of a double click says yes to nothing.
              onClick={({ detail }) => (isSure ? detail < 2 && void act() : setSure(picks.picked))}
            >
              {isSure ? `Yes, remove ${count}` : `Remove ${count}`}
            </DangerButton>
          )}
          <Button onClick={isSure ? () => setSure(undefined) : onBack}>{isSure ? "No" : "Close"}</Button>
        </div>
        <p className="note">{mode === "remove" && count > 0 ? `${effectOf(picked)}.` : words.hint}</p>
      </footer>
      {result && (
        <Callout
          at={result.at}
          tone={result.bad ? "bad" : "ok"}
          seconds={SECONDS[result.bad ? "bad" : "ok"]}
          label={words.title}
          onClose={() => setResult(undefined)}
        >
          {result.text}
        </Callout>
      )}
    </section>
  );
}
