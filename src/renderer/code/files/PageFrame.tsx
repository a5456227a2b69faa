import type { editor } from "monaco-editor/editor/editor.api";
import { useEffect, useState } from "react";
import { errText } from "../../../bridge/errors";
import { baseName } from "../../../shared/paths";
import type { FileShows } from "../../text/editor/fileShows";
import { Markdown } from "../../text/markdown/Markdown";
import { SmallButton, Wrong } from "../../ui/Controls";
import { lookUp } from "../../ui/lookUp";
import { folderOf } from "../../ui/paths";
import { qm } from "../../ui/qm";

interface PreviewedProps {
  path: string;
  shows: FileShows;
  previewed: ReadonlySet<string>;
  onChange(previewed: ReadonlySet<string>): void;
}

/** Turns a page or a formatted text over, from its source to how it looks and back. */
export function Previewed({ path, shows, previewed, onChange }: PreviewedProps) {
  if (shows !== "markdown" && shows !== "html") return null;
  const on = previewed.has(path);
  const tip = shows === "html" ? "Read it as a page (the file as saved)" : "Read it as formatted text";
  return (
    <SmallButton
      aria-pressed={on}
      title={on ? "Back to the source" : tip}
      onClick={() => onChange(new Set(on ? [...previewed].filter((one) => one !== path) : [...previewed, path]))}
    >
      {on ? "Source" : "Preview"}
    </SmallButton>
  );
}

interface PageFrameProps {
  agentId: string;
  path: string;
  shows: FileShows;
  /** Another count means another page on disk. */
  saves: number;
  text?: editor.ITextModel;
}

/** A picture as it stands on disk: the agent may draw it anew. */
function Picture({ agentId, path, saves }: PageFrameProps) {
  const [shown, setShown] = useState<{ src?: string; error?: string }>({});
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is read again when it may have changed
  useEffect(
    () =>
      lookUp(
        () => qm.fileImage(agentId, path),
        ({ src }) => setShown({ src }),
        { fail: (failure) => setShown({ error: errText(failure) }) },
      ),
    [agentId, path, saves],
  );
  return (
    <div className="centred page-picture">
      {shown.src && (
        <img
          className="to-fit"
          src={shown.src}
          alt={baseName(path)}
          onError={() => setShown({ error: `${baseName(path)} can't be read as a picture.` })}
        />
      )}
      <Wrong>{shown.error}</Wrong>
    </div>
  );
}

/** A file as it looks: Markdown with the edits, a picture, a web page or a PDF as it stands on disk. */
export function PageFrame(props: PageFrameProps) {
  return props.shows === "picture" ? <Picture {...props} /> : <Page {...props} />;
}

function Page({ agentId, path, shows, saves, text }: PageFrameProps) {
  const [page, setPage] = useState<{ url: string; saves: number }>();
  useEffect(() => {
    if (shows === "markdown") return;
    return lookUp(
      () => qm.fileUrl(agentId, path),
      ({ url }) => setPage({ url, saves }),
      { fail: () => setPage(undefined) },
    );
  }, [agentId, path, shows, saves]);

  if (shows === "markdown")
    return (
      <article className="page-text" aria-label={`Preview of ${path}`}>
        <Markdown text={text?.getValue() ?? ""} agentId={agentId} folder={folderOf(path)} />
      </article>
    );
  if (!page) return null;
  // The browser's own PDF view doesn't run in a sandbox; here it is too narrow for its list of pages.
  return shows === "pdf" ? (
    <iframe key={page.url} className="page-frame" title={baseName(path)} src={`${page.url}#navpanes=0`} />
  ) : (
    <iframe
      key={`${page.url} ${page.saves}`}
      className="page-frame"
      title={`Preview of ${path}`}
      sandbox="allow-scripts allow-forms allow-popups"
      src={page.url}
    />
  );
}
