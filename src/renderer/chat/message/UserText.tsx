/*
 * Takes a sent message's text apart again and draws each part in its own form: code and picked
 * elements as folding cards, pictures as a gallery, other files as chips, quotes as cards and the
 * rest as written words. The text is parsed in one pass, which also gives the picture paths; these
 * are then looked up one by one, and each answer draws the message again with one more picture or
 * a note that it can't be shown.
 */
import { useEffect, useMemo, useState } from "react";
import { isImagePath } from "../../../shared/mentions";
import { fenceLanguage, type SentCode, splitCode } from "../../text/sentCode";
import { lookUp } from "../../ui/lookUp";
import { linkName } from "../../ui/paths";
import { qm } from "../../ui/qm";
import { together } from "../../ui/together";
import { Code, Gallery, type GalleryPicture, Picture, type ShowPicture } from "../cards";
import { QuoteCard } from "./QuoteCard";
import { type PickedElement, pairQuotes, splitMentions, splitPicked, withoutAttached } from "./read";
import { Written } from "./Written";

/**
 * Ranges are written with an en dash, so "3–5" gives "lines" and "3" gives "line"; a plain hyphen
 * would not count as a range.
 */
const linesWord = (span: string) => (span.includes("–") ? "lines" : "line");

function CodeCard({ block: { label, path, lines, note, code, before } }: { block: SentCode }) {
  // The earlier code comes from the same path, so one language serves both blocks.
  const language = fenceLanguage(path);
  return (
    <details className="sent-card">
      <summary className="across" title={`${path}, ${linesWord(lines)} ${lines}`}>
        <span className="tag">Code</span>
        <span className="cut">{label}</span>
        {note && <span className="note about">{note}</span>}
      </summary>
      <Code text={code} language={language} className="pick-code" />
      {before && (
        <>
          <p className="note about">
            Before the change, {linesWord(before.lines)} {before.lines}
          </p>
          <Code text={before.code} language={language} className="pick-code" />
        </>
      )}
    </details>
  );
}

function PickCard({ pick, thumb, onImage }: { pick: PickedElement; thumb?: string; onImage: ShowPicture }) {
  const { from, view, selector, text, html, style, label } = pick;
  // Undefined for a pick without a view, so its row and its tag are left out; otherwise something
  // like "Tablet 768×1024".
  const size = view && `${view.label} ${view.w}×${view.h}`;
  // The keys are the names the reader sees, and their order is the order of the rows. A fact
  // without a value gets no row.
  const facts = { Page: from, View: size, Selector: selector, Text: text, HTML: html, Style: style };
  return (
    <details className="sent-card">
      <summary className="across" title="Show what was picked">
        {thumb && <img className="thumb" src={thumb} alt="" />}
        <span className="tag">Preview</span>
        {view && (
          <span className="tag" title={`Seen at ${size}`}>
            {view.label}
          </span>
        )}
        <span className="cut">{label}</span>
      </summary>
      {thumb && <Picture src={thumb} label="Picture of the element" onOpen={onImage} />}
      <dl className="text-s">
        {Object.entries(facts).map(
          ([name, value]) =>
            value && (
              <div key={name}>
                <dt>{name}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
    </details>
  );
}

/** The pictures behind paths: undefined until the answer is there, empty for one that can't be shown. */
function useThumbs(agentId: string, paths: readonly string[]): Record<string, string> {
  const [thumbs, setThumbs] = useState<Record<string, string>>({});
  // The caller builds a new array at each render. As one string the paths compare by content; with
  // the array itself as a dependency, each answer that is stored would start all lookups again.
  const all = paths.join("\n");
  useEffect(() => {
    // Splitting an empty string gives one empty path, not none, hence the check.
    const looks = (all ? all.split("\n") : []).map((path) => {
      // Answers come in any order, so each adds its own path to the newest state instead of to the
      // one this effect saw.
      const keep = (src: string) => setThumbs((before) => ({ ...before, [path]: src }));
      return lookUp(() => qm.readImage(agentId, path), keep, { fail: () => keep("") });
    });
    return together(...looks);
  }, [agentId, all]);
  return thumbs;
}

function readMessage(text: string) {
  // The order matters: code goes out first, so that nothing inside it is read as a pick or a
  // mention, and picks go next, so that the picture of one doesn't turn up among the attached
  // files.
  const { blocks, rest } = splitCode(text);
  const { picks, rest: said } = splitPicked(rest);
  const files = splitMentions(said).flatMap((piece) => (piece.file ? piece.text : []));
  return {
    blocks,
    picks,
    pictures: files.filter(isImagePath),
    files: files.filter((path) => !isImagePath(path)),
    pieces: pairQuotes(withoutAttached(said)),
  };
}

interface UserTextProps {
  agentId: string;
  /** As it was sent. */
  text: string;
  onImage: ShowPicture;
}

/** A message of the person's, drawn as they composed it. */
export function UserText({ agentId, text, onImage }: UserTextProps) {
  // Kept per text, as the component draws again with each picture that arrives.
  const { blocks, picks, pictures, files, pieces } = useMemo(() => readMessage(text), [text]);
  // Pictures of picks are looked up together with the attached ones, but only the attached ones go
  // into the gallery; a pick without a picture adds nothing.
  const thumbs = useThumbs(agentId, [...pictures, ...picks.flatMap(({ picture }) => picture ?? [])]);
  // Pictures still awaited and those that failed are both left out, so an index counts only what
  // is drawn: of a, b and c with b missing, c has index 1. The viewer must therefore get this same
  // list along with the index.
  const shots = pictures.flatMap((path): GalleryPicture[] =>
    thumbs[path] ? [{ src: thumbs[path], label: linkName(path) }] : [],
  );
  const render = (said: string) => <Written text={said} agentId={agentId} />;

  // Pictures and their notes stand outside the bubble, which is drawn only when there is code, a
  // pick, another file or a piece of text to put in it.
  return (
    <>
      {shots.length > 0 && (
        <Gallery shots={shots} onOpen={(index) => onImage(shots[index]!.src, { pictures: shots, index })} />
      )}
      {pictures.map(
        (path) =>
          thumbs[path] === "" && (
            <p key={path} className="note">
              {linkName(path)} can't be shown: the file is gone, or too large.
            </p>
          ),
      )}
      {(blocks.length > 0 || picks.length > 0 || files.length > 0 || pieces.length > 0) && (
        <div className={`bubble ${pieces.some(({ kind }) => kind === "qa") ? "has-qa" : ""}`}>
          {blocks.map((block, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: parts of a text that never changes
            <CodeCard key={i} block={block} />
          ))}
          {picks.map((pick, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: parts of a text that never changes
            <PickCard key={i} pick={pick} thumb={thumbs[pick.picture ?? ""]} onImage={onImage} />
          ))}
          {files.length > 0 && (
            <div className="wraps mention-row">
              {files.map((path) => (
                <span key={path} className="file-chip" title={path}>
                  {linkName(path)}
                </span>
              ))}
            </div>
          )}
          {pieces.map((piece, i) =>
            piece.kind === "qa" ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: parts of a text that never changes
              <QuoteCard key={i} quote={piece.quote} note={piece.note} render={render} />
            ) : (
              // biome-ignore lint/suspicious/noArrayIndexKey: parts of a text that never changes
              <div key={i} className={pieces.length > 1 ? "qa-free" : undefined}>
                {render(piece.text)}
              </div>
            ),
          )}
        </div>
      )}
    </>
  );
}
