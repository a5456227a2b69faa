import {
  createContext,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  useContext,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from "react";
import type { FileChange } from "../../../shared/code";
import { baseName } from "../../../shared/paths";
import { showUnseen } from "../../../shared/unseen";
import { moveFocus } from "../../ui/arrowKeys";
import { Caret, OutlineIcon } from "../../ui/Icons";
import { focusOn, whenGone } from "../../ui/keyboard";
import type { Question } from "../../ui/Modal";
import { folderOf } from "../../ui/paths";
import { FileIcon } from "../tree/FileIcon";
import { type ChangeRow, changeRows, sortedByName } from "../tree/rows";
import { useLeft } from "../useLeft";

export const MARK = { added: "A", modified: "M", deleted: "D" } as const;

export type ListForm = "tree" | "list";

/** A path as the agent's folder has it: in a repository inside that folder, git's paths lack its name. */
export const OutwardContext = createContext<(path: string) => string>((path) => path);

/** The folders the person closed in one tree, which has a name of its own. */
export function useFolds(tree: string) {
  const [closed, setClosed] = useLeft<ReadonlySet<string>>(`${tree} closed`, new Set());
  const toggle = (path: string) =>
    setClosed((before) => {
      const next = new Set(before);
      if (!next.delete(path)) next.add(path);
      return next;
    });
  return { closed, toggle };
}

export type Folds = ReturnType<typeof useFolds>;

function onKeyDown(event: KeyboardEvent) {
  const row = (event.target as Element).closest<HTMLElement>(".pick");
  if (!row) return;
  const side = { ArrowLeft: "true", ArrowRight: "false" }[event.key];
  if (side) {
    event.preventDefault();
    if (row.ariaExpanded === side) row.click();
    return;
  }
  const action = { " ": ".to-stage", Delete: ".to-drop" }[event.key];
  if (!action) return moveFocus(event, ".pick");
  const button = row.parentElement?.querySelector<HTMLElement>(action);
  if (!button) return;
  event.preventDefault();
  button.click();
}

// Only where the arrows come to rest: a held key must not ask for every diff on its way.
function onKeyUp(event: KeyboardEvent) {
  const row = (event.target as Element).closest<HTMLElement>(".pick[data-file]");
  if (row && /^(Arrow(Up|Down)|Home|End)$/.test(event.key) && !row.ariaCurrent) row.click();
}

interface FileListProps {
  ref?: Ref<HTMLDivElement>;
  label: string;
  form: ListForm;
  /** What changed is known. */
  ready: boolean;
  children: ReactNode;
}

/**
 * What changed files are listed in. The arrows walk through them and show each, Left and Right close and open folders,
 * Space stages or unstages, Delete discards.
 */
export function FileList({ ref, label, form, ready, children }: FileListProps) {
  const own = useRef<HTMLDivElement>(null);
  useImperativeHandle(ref, () => own.current!);
  // Whoever turned to the code by its tab, or had the keyboard on what has gone, begins at the file that shows or the first
  // one: Enter leads into it.
  useEffect(() => {
    const find = (what: string) => own.current!.querySelector<HTMLElement>(`.pick${what}`);
    const begin = () => focusOn(find("[aria-current]") ?? find("[data-file]") ?? find(""));
    if (ready && document.activeElement?.matches("body, [aria-label='Agent view'] [role=tab]")) begin();
    return whenGone(own.current!, begin);
  }, [ready]);
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: either role has a name
    <div
      ref={own}
      className="file-list fade-below"
      role={form === "tree" ? "tree" : "group"}
      aria-label={label}
      onKeyDown={onKeyDown}
      onKeyUp={onKeyUp}
    >
      {children}
    </div>
  );
}

interface FilesProps {
  /** Tells the rows of several lists apart. */
  group: string;
  files: readonly FileChange[];
  form: ListForm;
  folds: Folds;
  /** The file in the diff. */
  shown?: string;
  onPick(path: string): void;
  /** A row's buttons. */
  actions?(file: FileChange): ReactNode;
  /** The most files that are drawn, and what stands in place of the others. */
  most?: number;
  rest?(count: number): ReactNode;
}

const PART = 300;

/** Tells when it comes into sight. */
function Sentinel({ onSeen }: { onSeen(): void }) {
  const mark = useRef<HTMLDivElement>(null);
  const latest = useRef(onSeen);
  latest.current = onSeen;
  useEffect(() => {
    const look = (entries: IntersectionObserverEntry[]) => {
      if (entries.some((entry) => entry.isIntersecting)) latest.current();
    };
    const watch = new IntersectionObserver(look, { rootMargin: "600px" });
    watch.observe(mark.current!);
    return () => watch.disconnect();
  }, []);
  return <div ref={mark} />;
}

type Row = ChangeRow | FileChange;
const isFolder = (row: Row): row is ChangeRow => "dir" in row && row.dir;

/** How many of the rows show so many files, and how many files are left then. */
function cut(rows: readonly Row[], most: number, closed: ReadonlySet<string>): [rows: number, left: number] {
  let files = 0;
  const end = rows.findIndex((row) => !isFolder(row) && ++files > most);
  if (end < 0) return [rows.length, 0];
  const inRow = (row: Row) => (isFolder(row) ? (closed.has(row.path) ? row.count : 0) : 1);
  return [end, rows.slice(end).reduce((sum, row) => sum + inRow(row), 0)];
}

/** Changed files as rows, in their folders or as one list. A long list is drawn part by part, as it is scrolled to. */
export function Files({
  group,
  files,
  form,
  folds,
  shown,
  onPick,
  actions,
  most = Number.POSITIVE_INFINITY,
  rest,
}: FilesProps) {
  const outward = useContext(OutwardContext);
  const inTree = form === "tree";
  const [drawn, setDrawn] = useState(PART);
  const byPath = useMemo(() => new Map(files.map((file) => [file.path, file])), [files]);
  const rows: readonly Row[] = useMemo(
    () => (inTree ? changeRows([...byPath.keys()], folds.closed, "") : sortedByName(files)),
    [files, byPath, inTree, folds.closed],
  );

  const fileRow = (file: FileChange, at: number, depth?: number) => (
    <div key={file.path} className="file-row" data-status={file.conflict ? "conflict" : file.status}>
      <button
        type="button"
        className="grow across gap-s ring-in pick"
        {...(inTree && { role: "treeitem", "aria-level": depth! + 1 })}
        aria-current={file.path === shown || undefined}
        // One stop for the Tab key; from there the arrows go on.
        tabIndex={at === 0 || file.path === shown ? 0 : -1}
        data-file=""
        data-key={`${group}/${file.path}`}
        data-reveal={outward(file.path)}
        title={file.path}
        style={depth ? { paddingLeft: 6 + 12 * depth } : undefined}
        onClick={() => onPick(file.path)}
      >
        <span className="file-mark">{MARK[file.status]}</span>
        <FileIcon path={file.path} />
        <span className="cut name">{showUnseen(baseName(file.path))}</span>
        {!inTree && (
          <small>
            <span className="cut">
              <bdi>{folderOf(file.path)}</bdi>
            </span>
          </small>
        )}
        {file.conflict && <span className="pill ask">conflict</span>}
      </button>
      {actions && <span className="acts">{actions(file)}</span>}
    </div>
  );

  const folderRow = ({ path, name, depth, count }: ChangeRow, at: number) => {
    const open = !folds.closed.has(path);
    return (
      <div key={`${path}/`} className="file-row folder">
        <button
          type="button"
          className="grow across gap-s ring-in pick"
          role="treeitem"
          aria-level={depth + 1}
          aria-expanded={open}
          tabIndex={at === 0 ? 0 : -1}
          data-key={`${group}/${path}/`}
          data-reveal={outward(path)}
          title={path}
          style={depth ? { paddingLeft: 6 + 12 * depth } : undefined}
          onClick={() => folds.toggle(path)}
        >
          <Caret open={open} />
          <FileIcon path={path} folder open={open} />
          <span className="text-muted cut name">{showUnseen(name)}</span>
          <span className="at-end note nums number">{count}</span>
        </button>
      </div>
    );
  };
  const [all, hidden] = cut(rows, most, folds.closed);
  const count = Math.min(drawn, all);
  return (
    <>
      {rows.slice(0, count).map((row, at) => {
        if (!("dir" in row)) return fileRow(row, at);
        return row.dir ? folderRow(row, at) : fileRow(byPath.get(row.path)!, at, row.depth);
      })}
      {count < all && <Sentinel key={count} onSeen={() => setDrawn(count + PART)} />}
      {hidden > 0 && rest?.(hidden)}
    </>
  );
}

interface RowButtonProps {
  /** What the button is for: Space presses the one that stages, Delete the one that drops. */
  kind: "stage" | "drop";
  /** A cross when left out. */
  sign?: string;
  label: string;
  tip?: string;
  onClick(): void;
}

export function RowButton({ kind, sign, label, tip = label, onClick }: RowButtonProps) {
  return (
    <button type="button" className={`to-${kind}`} aria-label={label} title={tip} tabIndex={-1} onClick={onClick}>
      {sign ?? <OutlineIcon name="cross" size={12} />}
    </button>
  );
}

/** The question before something that nobody can bring back. */
export const forGood = (title: string, confirm: string): Question => ({
  title,
  body: "This cannot be undone.",
  confirm,
  danger: true,
});
