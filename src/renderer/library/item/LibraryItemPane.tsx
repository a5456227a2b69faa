/*
 * Shows a library item as a page with a head and two tabs, one for its details and one for its
 * text. The caller hands in what varies: the statistics, the part on where it lives, and what Edit
 * and Remove do. Without the part on where it lives, the page adds short facts and has the file
 * list name the folder. The picked tab is kept here, so a caller that uses the item's id as key
 * starts each item at the details.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { ListedItem } from "../../../shared/library/items";
import type { UsesByProgram } from "../../../shared/library/uses";
import { brandOf, PROVIDER_IDS } from "../../../shared/providers";
import { counted } from "../../../shared/words";
import { PixelIcon } from "../../pixel/PixelIcon";
import { Markdown } from "../../text/markdown/Markdown";
import { SmallButton, Tabs } from "../../ui/Controls";
import { comesBack } from "../../ui/keyboard";
import { onResize } from "../../ui/together";
import { KIND_ICON } from "../skills/SkillShelf";
import { ItemFiles } from "./ItemFiles";
import "./item.css";

interface LibraryItemPaneProps {
  item: ListedItem;
  /** How often it was ever used. */
  usage?: UsesByProgram;
  /** Its use of late. */
  stats?: ReactNode;
  /** Where it works and lives; without it the page says that in short. */
  where?: ReactNode;
  /**
   * Tints the icon of the kind; an item with a logo is drawn without it.
   */
  colour: string;
  /** Missing for what can only be read. */
  onEdit?(): void;
  /**
   * Needed for each kind, though the page draws no Remove button for a skill.
   */
  onRemove(): void;
}

const PLACE = { skill: "Skills", instruction: "Instructions", prompt: "Prompts" };

/** An item of the library as a page. */
export function LibraryItemPane(props: LibraryItemPaneProps) {
  const { item, stats, where, colour, onEdit, onRemove } = props;
  const { kind, name, description, source, logo } = item;
  const [tab, setTab] = useState("details");
  return (
    <div className="stack item-page" role="group" aria-label={`${name} in detail`}>
      <header>
        <nav className="path faint cut" aria-label="Where it is">
          {PLACE[kind]} › {source} › {name}
        </nav>
        {logo ? (
          <img className="logo" src={logo} alt="" />
        ) : (
          <span className="kind-icon" style={{ color: colour }}>
            <PixelIcon name={KIND_ICON[kind]} scale={3} />
          </span>
        )}
        <h3>{name}</h3>
        <span className="tag">{kind}</span>
        <span className="beside at-end">
          {onEdit && (
            <SmallButton ref={comesBack} onClick={onEdit}>
              Edit
            </SmallButton>
          )}
          {kind !== "skill" && (
            <button type="button" className="btn small danger soft" onClick={onRemove}>
              Remove
            </button>
          )}
        </span>
        <p>{description}</p>
      </header>
      <Tabs
        eager
        label={`About ${name}`}
        value={tab}
        choices={[
          { value: "details", label: "Details" },
          { value: "text", label: kind === "skill" ? "Skill content" : "Content" },
        ]}
        onChange={setTab}
      />
      {tab === "text" ? (
        <ItemText item={item} />
      ) : (
        <div className="stack details">
          {stats}
          {where ?? <About {...props} />}
          <ItemFiles item={item} withFolder={!where} />
        </div>
      )}
    </div>
  );
}

/**
 * Missing usage means that the counts aren't in yet, which reads differently from a total of 0.
 * Each known program is named, even with no reads: a total of 3 may be made up of 3× by one and 0×
 * by the next.
 */
const About = ({ item: { source, tokens }, usage }: LibraryItemPaneProps) => (
  <section>
    <h4>About it</h4>
    <dl className="facts">
      <dt>From</dt>
      <dd>{source}</dd>
      <dt>Costs</dt>
      <dd>
        about {tokens.body} tokens to read, {tokens.description} to list
      </dd>
      <dt>Read</dt>
      <dd>
        {usage
          ? `${usage.total}× so far: ${PROVIDER_IDS.map((id) => `${usage[id]}× by ${brandOf(id)} agents`).join(", ")}`
          : "Not fetched yet."}
      </dd>
    </dl>
  </section>
);

/** Text that begins further below than this is worth a word. */
const BELOW_PX = 8;

/**
 * Shows the text in a scrolling box, with a hint under it while more is to come. Whether there is
 * more is measured again when the text changes, when the box or its content changes size, and at
 * each scroll.
 */
function ItemText({ item: { id, kind, body, tokens } }: { item: ListedItem }) {
  const area = useRef<HTMLDivElement>(null);
  const [more, setMore] = useState(false);
  const look = () => {
    // What is left below is the full height less the scrolled part and the visible part. At 1000
    // high, 600 visible and 300 scrolled, 100 is left and the hint shows. At 395 scrolled only 5
    // is left, which is within the 8 allowed, and the hint goes. The allowance also absorbs
    // fractions of a pixel in scrollTop.
    const { scrollHeight, scrollTop, clientHeight } = area.current!;
    setMore(scrollHeight - scrollTop - clientHeight > BELOW_PX);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has another height
  useLayoutEffect(look, [body]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it looks at the same boxes each time
  useEffect(() => {
    // The text itself grows, too, when its pictures come.
    return onResize(look, area.current!, area.current!.firstElementChild!);
  }, []);

  // The file name in the bar is made from the id: a skill called plan gives plan/SKILL.md, a
  // prompt plan.md. Lines are counted by splitting at line breaks, so an empty text counts as one
  // line and a break at the very end adds one.
  return (
    <div className="stack item-text">
      <div className="across text-bar" title="Read only. Edit to change it.">
        <PixelIcon name="book" />
        <b className="cut">{kind === "skill" ? `${id}/SKILL.md` : `${id}.md`}</b>
        <span className="faint">
          {counted(body.split("\n").length, "line")} · about {tokens.body} tokens
        </span>
      </div>
      <div
        ref={area}
        className="scrolls text-area"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
        tabIndex={0}
        role="region"
        aria-label="The item's text, scrolls"
        onScroll={look}
      >
        <Markdown text={body} />
      </div>
      {more && <p className="more-below">↓ scroll for the rest</p>}
    </div>
  );
}
