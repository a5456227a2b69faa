import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import type { FolderAnswer, FolderView } from "../../shared/asks";
import { Button, Field, Keys, MainButton, MenuItem, Wrong } from "./Controls";
import { IconButton, OutlineIcon } from "./Icons";
import { withLatest } from "./keyboard";
import { DialogHead, Modal } from "./Modal";
import "./folder-chooser.css";

/** A path as it is being typed: the folder it names so far, and the beginning of the next name. */
function parts(text: string): [folder: string, start: string] {
  const cut = Math.max(text.lastIndexOf("/"), text.lastIndexOf("\\")) + 1;
  return [text.slice(0, cut), text.slice(cut)];
}

/** A path that is typed anew behind the old one, as in "/home/me//tmp" or "/home/me/~/". */
const ANEW = /^.+[\\/]((?:~?\/|[a-z]:\\).*)$/i;

const inside = (path: string) => (/[\\/]$/.test(path) ? path : `${path}${path.includes("\\") ? "\\" : "/"}`);
const nameOf = (path: string) => parts(path)[1] || path;

/** Lets the person choose a folder: by the list, by its path, or both in turn. */
export function FolderChooser({ view, onAnswer }: { view: FolderView; onAnswer(answer: FolderAnswer): void }) {
  const [text, setText] = useState(() => inside(view.path));
  const [selected, setSelected] = useState<string>();
  /** The folder that is listed, or soon will be, as the person typed it. */
  const here = useRef(text);
  /** What the next view shows; until it comes, no answer is heard. */
  const asked = useRef<string>(undefined);
  /** What the person wanted to see since, and to do then. */
  const latest = useRef("");
  const after = useRef<"choose" | "leave">(undefined);
  const list = useRef<HTMLDivElement>(null);
  const [, start] = parts(text);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another folder is shown, whichever it is
  useEffect(() => setSelected(undefined), [view.path]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each view answers what was asked before it
  useEffect(() => {
    const was = asked.current;
    const next = after.current;
    asked.current = undefined;
    if (was !== undefined && was !== latest.current && next !== "leave") return ask(latest.current);
    after.current = undefined;
    // Typed whole and not in the list, it is a folder all the same.
    const found = was === text && !view.trouble;
    if (found) {
      here.current = inside(text);
      // The next letter may have been typed already.
      setText((now) => (now === text ? inside(text) : now));
    }
    if (next === "leave") onAnswer(null);
    else if (next) found ? onAnswer({ choose: view.path }) : choose();
  }, [view]);

  // With trouble the view still holds the folder before: nothing of it is where the path leads.
  const shown = (view.trouble ? [] : view.folders).filter(({ name }) =>
    start ? name.toLowerCase().startsWith(start.toLowerCase()) : !name.startsWith("."),
  );
  const current = shown.find(({ path }) => path === selected) ?? (start ? shown[0] : undefined);
  const target = current?.path ?? view.path;

  const ask = (path: string) => {
    latest.current = path;
    if (asked.current !== undefined) return;
    asked.current = path;
    onAnswer({ look: path });
  };
  const show = (folder: string) => {
    here.current = folder;
    setText(folder);
  };
  const look = (path: string) => {
    show(inside(path));
    ask(path);
  };
  const type = (typed: string) => {
    // A name that was deleted leaves two slashes, too.
    const next = (typed.length > text.length && !ANEW.test(text) && ANEW.exec(typed)?.[1]) || typed;
    setText(next);
    const [folder] = parts(next);
    if (!folder || (folder === here.current && !view.trouble)) return;
    here.current = folder;
    ask(folder);
  };
  const choose = () => {
    if (asked.current !== undefined) after.current = "choose";
    // What was typed and isn't in the list may still be a folder, or a path with a mistake to be told.
    else if (view.trouble || (start && !current)) ask(text);
    else onAnswer({ choose: target });
  };
  const leave = () => {
    if (asked.current !== undefined) after.current = "leave";
    else onAnswer(null);
  };
  const select = (by: number) => {
    const at = shown.findIndex(({ path }) => path === current?.path);
    const next = Math.max(0, Math.min(shown.length - 1, at + by));
    setSelected(shown[next]?.path);
    list.current?.children[next]?.scrollIntoView({ block: "nearest" });
  };

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const atEnd = event.currentTarget.selectionStart === text.length;
    if (event.key === "ArrowUp" && event.altKey) view.above && look(view.above);
    else if (event.key === "ArrowUp") select(-1);
    else if (event.key === "ArrowDown") select(1);
    else if (event.key === "Enter") choose();
    else if (current && ((event.key === "Tab" && !event.shiftKey) || (event.key === "ArrowRight" && atEnd))) {
      look(current.path);
    } else return;
    event.preventDefault();
  };

  return (
    <Modal label="Choose a folder" className="stack folder-chooser" onClose={leave}>
      <DialogHead title="Choose a folder" onClose={leave} />
      <div className="where">
        <IconButton
          icon="back"
          label="Folder above"
          disabled={!view.above}
          onClick={() => view.above && look(view.above)}
        />
        <Field
          ref={withLatest}
          className="mono"
          aria-label="Path"
          aria-invalid={!!view.trouble}
          spellCheck={false}
          value={text}
          onChange={type}
          onKeyDown={onKeyDown}
          onPaste={(event) => {
            const path = event.clipboardData.getData("text/plain").trim();
            if (!/^(?:[~/\\]|[a-z]:[\\/])/i.test(path)) return;
            event.preventDefault();
            type(path);
          }}
        />
      </div>
      <div className="columns" onMouseDown={(event) => event.preventDefault()}>
        <nav aria-label="Places">
          {view.places.map(({ name, path }, i) => (
            <button
              key={path}
              type="button"
              className="menu-item"
              aria-current={path === view.path}
              title={path}
              onClick={() => look(path)}
            >
              <OutlineIcon name={i === 0 ? "office" : "history"} size={14} />
              <span className="cut">{name}</span>
            </button>
          ))}
        </nav>
        <div className="folders" role="listbox" aria-label="Folders" ref={list}>
          {shown.map(({ name, path, git }) => (
            <MenuItem
              key={path}
              role="option"
              tabIndex={-1}
              aria-selected={path === current?.path}
              onClick={() => setSelected(path)}
              onDoubleClick={() => look(path)}
            >
              <OutlineIcon name="folder" size={14} />
              <span className="cut">{name}</span>
              {git && <span className="end">git</span>}
            </MenuItem>
          ))}
          {view.trouble ? (
            <Wrong>{view.trouble}</Wrong>
          ) : (
            !shown.length && (
              <p className="note">{start ? "No folder here begins like that." : "No folders in here."}</p>
            )
          )}
        </div>
      </div>
      <div className="dialog-foot">
        <span className="note grow">
          <Keys combo="ArrowUp" /> <Keys combo="ArrowDown" /> select · <Keys combo="ArrowRight" /> look inside
        </span>
        <Button onClick={leave}>Cancel</Button>
        <MainButton disabled={!!view.trouble} onClick={choose}>
          <span className="cut">{view.trouble ? "Choose" : `Choose “${nameOf(target)}”`}</span>
        </MainButton>
      </div>
    </Modal>
  );
}
