/*
 * Shows one file of an agent: its name and size, then its text, its picture or a button that opens
 * it elsewhere. An effect in FileView runs load for each agent and path. load asks for the facts
 * first, then for the content that the kind calls for, and hands over each part as it comes to be
 * merged into one Shown state. FileText draws the text and keeps the current selection as a Pick,
 * which its button or the add-selection shortcut attaches to the agent's message.
 */
import { useEffect, useRef, useState } from "react";
import { errText } from "../../bridge/errors";
import { sizeWords } from "../../shared/amounts";
import type { FileInfo } from "../../shared/projects";
import { Code } from "../text/code/Code";
import { Markdown } from "../text/markdown/Markdown";
import { MainButton, QuietButton, Wrong } from "../ui/Controls";
import { attachSelection, onAddSelection } from "../ui/context";
import { IconButton } from "../ui/Icons";
import { folderOf, linkName } from "../ui/paths";
import { qm } from "../ui/qm";
import { keysOf } from "../ui/shortcuts";
import "./file.css";

interface FileViewProps {
  agentId: string;
  path: string;
  onClose(): void;
  /** Text was attached to the agent's message. */
  onAttached(): void;
}

/**
 * The kinds whose content is read as text. An image is read as a picture, and for other kinds load
 * stops after the facts.
 */
const TEXT = new Set(["code", "text", "markdown"]);
const BUTTON_ABOVE = 32;
/**
 * Room kept free at the right edge, in pixels, so that the button doesn't stick out of the area.
 */
const BUTTON_WIDTH = 200;

/**
 * Filled bit by bit, so each part may be missing. An error can stand beside parts that came before
 * it, such as the size of a file whose text couldn't be read.
 */
interface Shown {
  info?: FileInfo;
  text?: string;
  truncated?: boolean;
  picture?: string;
  error?: string;
}

/**
 * Each part is shown as soon as it is there, so name and size don't wait for the content. After
 * the first call, the path from the facts is used, not the one asked for. Failures are left to the
 * caller.
 */
async function load(agentId: string, path: string, show: (part: Shown) => void): Promise<void> {
  const [info] = await qm.fileInfo(agentId, [path]);
  if (!info) throw new Error("That file is not there any more.");
  show({ info });
  if (TEXT.has(info.kind)) {
    const { text, truncated } = await qm.fileRead(agentId, info.path);
    show({ text, truncated });
  }
  if (info.kind === "image") show({ picture: (await qm.fileImage(agentId, info.path)).src });
}

interface Pick {
  words: string;
  x: number;
  y: number;
}

/** The words selected in the area, and a place just above them. */
function pickIn(area: HTMLElement): Pick | undefined {
  const selection = getSelection();
  const words = selection?.toString().trim();
  if (!words || !selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  // Only the start of the selection counts. One that begins in the area and runs out of it is
  // still taken, with all its words.
  if (!area.contains(range.startContainer)) return undefined;
  const at = range.getBoundingClientRect();
  const box = area.getBoundingClientRect();
  // Both are places within the scrolled content, hence the added scrollTop. In an area 800 wide, a
  // selection that starts at 700 puts the button at 600; in one narrower than 208, x is 8. A
  // selection 10 below the top, unscrolled, would give 10 - 32 = -22, so y becomes 4.
  return {
    words,
    x: Math.max(8, Math.min(area.clientWidth - BUTTON_WIDTH, at.left - box.left)),
    y: Math.max(4, at.top - box.top - BUTTON_ABOVE + area.scrollTop),
  };
}

interface TextProps {
  name: string;
  /** Where it lies. */
  folder: string;
  markdown: boolean;
  text: string;
  truncated?: boolean;
  agentId: string;
  onAttached(): void;
}

/** A file's text, from which words can be attached to the agent's message. */
function FileText({ name, folder, markdown, text, truncated, agentId, onAttached }: TextProps) {
  const area = useRef<HTMLDivElement>(null);
  const [pick, setPick] = useState<Pick>();

  // Tells whether there was anything to attach; the shortcut's handler passes that on. The words
  // come from the pick, not from the live selection, so that one can be cleared here.
  const attach = () => {
    if (!pick) return false;
    attachSelection(agentId, name, pick.words, `${name}, selection`);
    getSelection()?.removeAllRanges();
    setPick(undefined);
    onAttached();
    return true;
  };
  // The shortcut's handler is registered once, on mount. Through this ref it reaches the attach of
  // the latest render; calling attach directly would keep the first one, which has no pick.
  const latest = useRef(attach);
  latest.current = attach;
  useEffect(() => onAddSelection(() => latest.current()), []);

  // Pressing the button must not end the selection, so its mouse-down is prevented. Its mouse-up
  // is kept from the area, which would otherwise read the selection again. Scrolling drops the
  // pick.
  return (
    <div
      ref={area}
      className="scrolls file-text"
      // A click into a selection takes it away only after this event.
      onMouseUp={() => requestAnimationFrame(() => area.current && setPick(pickIn(area.current)))}
      onScroll={() => setPick(undefined)}
    >
      {truncated && <p className="note">Only the first 2 MB are shown.</p>}
      {markdown ? (
        <Markdown text={text} agentId={agentId} folder={folder} />
      ) : (
        <Code text={text} language={name.split(".").at(-1)} />
      )}
      {pick && (
        <button
          type="button"
          className="btn small add-selection"
          style={{ left: pick.x, top: pick.y }}
          title={`Add the selection to your message (${keysOf("add-selection")})`}
          onMouseDown={(event) => event.preventDefault()}
          onMouseUp={(event) => event.stopPropagation()}
          onClick={attach}
        >
          Add selection to message
        </button>
      )}
    </div>
  );
}

/** One file that an agent wrote or named. */
export function FileView({ agentId, path, onClose, onAttached }: FileViewProps) {
  const [shown, setShown] = useState<Shown>({});
  const [outcome, setOutcome] = useState("");
  const { info, text, truncated, picture, error } = shown;
  // Until the facts are there, the name comes from the path asked for.
  const name = linkName(info?.name ?? path);

  useEffect(() => {
    // Turns false when another file is asked for or the view goes away. Parts of the old load that
    // arrive later are then ignored and can't mix with the new file's.
    let current = true;
    const show = (part: Shown) => current && setShown((before) => ({ ...before, ...part }));
    // The parts are merged, not replaced, so what the last file left has to go first: a picture
    // would otherwise stay beside the next file's text.
    setShown({});
    setOutcome("");
    load(agentId, path, show).catch((failure) => show({ error: errText(failure) }));
    return () => {
      current = false;
    };
  }, [agentId, path]);

  // The call can fail in two ways: it resolves with words about the problem, or it rejects. Both
  // end up in the status line, and an empty result counts as opened.
  const openOutside = () => {
    qm.openFileExternal(agentId, info?.path ?? path).then(
      (problem) => setOutcome(problem || "Opened."),
      (failure) => setOutcome(errText(failure)),
    );
  };

  // The text is checked against undefined because an empty file has the text "" and still gets its
  // area.
  return (
    <section className="stack tall file-view" aria-label={name}>
      <header>
        <strong className="cut" title={info?.path ?? path}>
          {name}
        </strong>
        {info && <span className="note">{sizeWords(info.size)}</span>}
        <span className="grow" />
        <QuietButton title="Open with the program this computer uses for this kind of file" onClick={openOutside}>
          Open with default app
        </QuietButton>
        <IconButton icon="cross" className="small" label="Close file" tip="Close" onClick={onClose} />
      </header>
      {outcome && (
        <p className="note line" role="status">
          {outcome}
        </p>
      )}
      <Wrong className="line">{error}</Wrong>
      {info?.kind === "other" && (
        <div className="across file-other">
          <p>
            <strong>{name}</strong> can't be shown here.
          </p>
          <p className="note">Files like this are opened by the program your computer uses for them.</p>
          <MainButton onClick={openOutside}>Open with default application</MainButton>
        </div>
      )}
      {picture && (
        <div className="scrolls centred file-picture">
          <img className="to-fit" src={picture} alt={name} />
        </div>
      )}
      {text !== undefined && (
        <FileText
          {...{ name, text, agentId, onAttached }}
          folder={folderOf(info?.path ?? path)}
          markdown={info?.kind === "markdown"}
          truncated={truncated}
        />
      )}
    </section>
  );
}
