/*
 * Draws the list of skills in panels, one for each group, followed by a panel of instructions and
 * prompts. Inside a group a maker's heading goes before a row whose maker differs from that of the
 * row above. Passing `uses` switches the skill rows from telling sizes to telling use. The shelf
 * and its rows are memoised on their props, so a set, map or array that is changed in place won't
 * be drawn again; callers have to pass a new one.
 */
import { Fragment, memo } from "react";
import { sizeText } from "../../../shared/amounts";
import type { ItemKind, ListedItem } from "../../../shared/library/items";
import type { ItemUsage } from "../../../shared/library/uses";
import { PixelIcon, type PixelIconName } from "../../pixel/PixelIcon";
import { List, ListGroup, Row } from "../../ui/List";
import { spineColour } from "../libraryShelf";
import { times } from "../usage/UsageBits";
import { DayStrip } from "./SkillBits";
import { makerOf, type ShelfGroup, type ShelfRow } from "./skillGroups";
import "./shelf.css";

/**
 * A new ItemKind doesn't compile until it has an icon here.
 */
export const KIND_ICON: Record<ItemKind, PixelIconName> = { skill: "book", instruction: "flag", prompt: "pencil" };

/** From here on a skill is worth a second look. */
const BIG = 1024 ** 3;

export interface SkillShelfProps {
  /**
   * Rows of one maker must stand side by side in a group, or their heading is drawn again after
   * each break.
   */
  groups: readonly ShelfGroup[];
  /** Instructions and prompts. */
  others: readonly ListedItem[];
  /** The key of the opened row. */
  open?: string;
  /**
   * Holds row keys for skills and item ids for instructions and prompts; a match gets the "+1"
   * mark.
   */
  live: ReadonlySet<string>;
  onOpen(key: string): void;
  /** With the items by id: the rows tell how the skills were used. */
  uses?: { of: ReadonlyMap<string, ItemUsage>; items: ReadonlyMap<string, ListedItem> };
}

/** All skills in their places, then what else the library holds. */
export const SkillShelf = memo(function SkillShelf({ groups, others, open, live, onOpen, uses }: SkillShelfProps) {
  // Counts the groups and not their rows, so a group without rows still brings up the list instead
  // of the hint.
  if (groups.length + others.length === 0) return <p className="shelf-hint">Nothing matches.</p>;
  return (
    <List label="Items">
      {groups.map((group) => (
        <ListGroup key={group.key} title={group.title} about={group.path} hint={group.path} count={totalOf(group)}>
          {group.rows.map((row, at) => (
            <Fragment key={row.key}>
              {row.creator && makerOf(row) !== makerOf(group.rows[at - 1] ?? NOBODY) && (
                <Maker row={row} rows={group.rows} />
              )}
              <SkillRow
                row={row}
                open={row.key === open}
                live={live.has(row.key)}
                use={uses?.of.get(row.key)}
                about={uses && (uses.items.get(row.key)?.description ?? "")}
                onOpen={onOpen}
              />
            </Fragment>
          ))}
        </ListGroup>
      ))}
      {others.length > 0 && (
        <ListGroup title="Instructions and prompts" about="kept in the library" count={others.length}>
          {others.map((item) => (
            <TextRow key={item.id} item={item} open={item.id === open} live={live.has(item.id)} onOpen={onOpen} />
          ))}
        </ListGroup>
      )}
    </List>
  );
});

/**
 * Stands in for the row above the first one, where the index is -1 and the lookup gives undefined.
 * With it the first row goes through the same comparison as the rest: for makers A, A, B a heading
 * goes before the first and the third row.
 */
const NOBODY: ShelfRow = { key: "", name: "", fact: "" };

/**
 * The text at the head of a panel: the number of rows for found skills, the disk space for the
 * others.
 */
function totalOf({ kind, rows, bytes, measured }: ShelfGroup): string {
  if (kind === "found") return String(rows.length);
  // Without a single byte known yet there is no sum to show. A fully measured group of 0 bytes
  // passes this line and shows its zero.
  if (!measured && bytes === 0) return "…";
  // The plus says "at least": 11001 bytes with `measured` false reads as that size followed by
  // "+".
  return `${sizeText(bytes)}${measured ? "" : "+"}`;
}

/** Who made the rows that follow. */
const Maker = ({ row, rows }: { row: ShelfRow; rows: readonly ShelfRow[] }) => (
  <div className="list-group maker">
    <b className="cut">{row.creator!.name}</b>
    <span className="cut">{row.creator!.detail}</span>
    <span className="num">{rows.filter((one) => makerOf(one) === makerOf(row)).length}</span>
  </div>
);

export const Spine = ({ colour }: { colour: string }) => <i className="spine" style={{ background: colour }} />;

const Live = () => <b className="live">+1</b>;

interface SkillRowProps {
  row: ShelfRow;
  open: boolean;
  live: boolean;
  /**
   * May be missing or have a count of 0; where use is told, both read "—" and draw no day strip.
   */
  use?: ItemUsage;
  /** What the skill is for, where the row tells how it was used. */
  about?: string;
  onOpen(key: string): void;
}

const SkillRow = memo(function SkillRow({ row, open, live, use, about, onOpen }: SkillRowProps) {
  // A warning takes the second line from everything else. `fact` shows only for a row without a
  // creator, since a heading above already names the creator for the others.
  const { key, name, fact, bytes, logo, warn, creator, candidate } = row;
  // Only undefined means not measured; 0 is a real size. From 1024 ** 3 bytes on, that number
  // included, the size also gets the class `big`.
  const size = bytes === undefined ? "…" : sizeText(bytes);
  // `about` doubles as the switch between the two ways to draw a row. The shelf passes undefined
  // when it has no `uses`, but an empty string for a skill without a description, so a plain truth
  // test would put such a skill back to showing its size.
  const withUse = about !== undefined;
  return (
    <Row
      className={`list-row ${candidate ? "found" : ""} ${live ? "is-live" : ""}`}
      aria-label={`Open ${name}`}
      aria-pressed={open}
      name={name}
      about={
        warn ? <span className="bad">{warn}</span> : withUse ? <span title={about}>{about}</span> : !creator && fact
      }
      mark={logo ? <img className="logo" src={logo} alt="" /> : <Spine colour={spineColour(name)} />}
      end={
        <>
          {live && <Live />}
          {withUse && use && use.used > 0 && <DayStrip days={use.days} />}
          {withUse ? (
            <span className="num times">{use && use.used > 0 ? times(use.used) : "—"}</span>
          ) : (
            !candidate && <span className={`num size ${bytes !== undefined && bytes >= BIG ? "big" : ""}`}>{size}</span>
          )}
        </>
      }
      open={open}
      onOpen={() => onOpen(key)}
    />
  );
});

interface TextRowProps extends Pick<SkillRowProps, "open" | "live" | "onOpen"> {
  item: ListedItem;
}

const TextRow = memo(function TextRow({ item, open, live, onOpen }: TextRowProps) {
  // The kind leads the second line: a prompt described as "Weekly report" reads "prompt · Weekly
  // report", and one without a description just "prompt".
  const { id, kind, name, description, tokens } = item;
  return (
    <Row
      className={`list-row ${live ? "is-live" : ""}`}
      aria-label={`Open ${name}`}
      aria-pressed={open}
      title={description}
      name={name}
      about={description ? `${kind} · ${description}` : kind}
      mark={
        <span className="spine with-icon" style={{ background: spineColour(item.name) }}>
          <PixelIcon name={KIND_ICON[kind]} scale={1} />
        </span>
      }
      end={
        <>
          {live && <Live />}
          <span className="num size">{tokens.body} tok</span>
        </>
      }
      open={open}
      onOpen={() => onOpen(id)}
    />
  );
});
