/*
 * Lists the files of a library item by folder, with estimated tokens and a button to open each.
 * The list is fetched by the item's id, then grouped and summed up for drawing. Opening a file or
 * showing the folder goes through qm with that same id. The folder buttons are exported, so
 * another part of the page can offer them when this list leaves the folder out.
 */
import { useEffect, useState } from "react";
import { grouped } from "../../../shared/amounts";
import type { ListedItem, SkillFile } from "../../../shared/library/items";
import { counted } from "../../../shared/words";
import { QuietButton } from "../../ui/Controls";
import { Copy } from "../../ui/Copy";
import { lookUp } from "../../ui/lookUp";
import { qm } from "../../ui/qm";
import { SHOW_FILE } from "../../ui/shortcuts";
import { run, toast } from "../../ui/toasts";
import { badgeOf, fileGroups, tokensOf } from "../skills/skillFiles";

/**
 * The total and the sum of a folder are left out at zero. A single file shows its figure whenever
 * it has one, even a zero.
 */
const about = (tokens: number) => `≈${grouped(tokens)} tok`;

interface ItemFilesProps {
  item: ListedItem;
  /** Nothing else on the page tells where they are kept. */
  withFolder: boolean;
}

/** What a skill has besides its text. */
export function ItemFiles({ item, withFolder }: ItemFilesProps) {
  const { id, kind, dir } = item;
  const [files, setFiles] = useState<readonly SkillFile[]>();
  // Whenever the library is listed anew, its files may be others, too.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list has other items
  useEffect(() => lookUp(() => qm.library.files(id), setFiles, { fail: toast }), [item]);
  // Undefined means that no answer has come yet, and nothing is drawn. An empty list is an answer
  // and gets a sentence of its own.
  if (!files) return null;
  const groups = fileGroups(files);
  const total = tokensOf(files);
  return (
    <section className="item-files">
      <h4>
        Files
        {files.length > 0 && (
          <span className="faint">
            {" · "}
            {files.length}
            {total > 0 && ` · ${about(total)} if all are read`}
          </span>
        )}
      </h4>
      {files.length === 0 && (
        <p className="faint">
          {kind === "skill" ? "This skill is one text; it has no other files." : "This item is one text."}
        </p>
      )}
      {groups.map(({ folder, files: own, tokens }) => {
        // Made before the branch because both forms below use it: bare for files without a folder,
        // inside a fold for the rest.
        const list = (
          <ul className="file-list">
            {own.map((file) => (
              <File key={file.path} id={id} file={file} />
            ))}
          </ul>
        );
        if (!folder) return <div key="">{list}</div>;
        // A folder starts open only when it is the sole group. With two groups, such as loose
        // files and one folder, it starts closed and its summary gives the number of files.
        return (
          <details key={folder} open={groups.length === 1}>
            <summary>
              <b>{folder}/</b>{" "}
              <span className="faint">
                {counted(own.length, "file")}
                {tokens > 0 && ` · ${about(tokens)}`}
              </span>
            </summary>
            {list}
          </details>
        );
      })}
      {dir && withFolder && (
        <p className="text-s text-quiet across kept">
          Kept at{" "}
          <code className="cut" title={dir}>
            {dir}
          </code>
          <FolderButtons id={id} path={dir} />
        </p>
      )}
    </section>
  );
}

/** What can be done with the folder of a skill. */
export const FolderButtons = ({ id, path }: { id: string; path: string }) => (
  <>
    <Copy text={path} />
    <button type="button" className="small-btn" onClick={() => run(() => qm.library.file(id, undefined, "show"))}>
      {SHOW_FILE}
    </button>
  </>
);

/**
 * The row shows the short name but opens by path, since files in different folders may share a
 * name. The tooltip gives the full path for the same reason.
 */
const File = ({ id, file: { path, name, tokens } }: { id: string; file: SkillFile & { name: string } }) => (
  <li>
    <span className="tag">{badgeOf(path)}</span>
    <span className="grow cut" title={path}>
      {name}
    </span>
    {tokens !== undefined && <span className="faint num">{about(tokens)}</span>}
    <QuietButton aria-label={`Open ${path}`} onClick={() => run(() => qm.library.file(id, path, "open"))}>
      Open
    </QuietButton>
  </li>
);
