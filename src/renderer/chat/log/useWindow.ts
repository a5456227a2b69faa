import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { Jump } from "../../state/layout";
import { toast } from "../../ui/toasts";
import { excerpt } from "../messageWords";
import type { ChatRow, ShownRow } from "../row";
import type { Talk } from "../talk";
import { chunker, newest } from "./chunks";
import type { Follow } from "./useFollow";

/** Rows drawn at first, and the step by which more are shown. */
const WINDOW = 150;
/** Drawn above a message that a link points to. */
const ABOVE = 5;
const EXCERPT = 60;
const FLASH_MS = 2400;

interface Drawn {
  talk: Talk;
  more: boolean;
  rows: readonly ShownRow[];
  /** All of them. */
  whole: boolean;
  /** The end is being read, and old rows may go as new ones come. */
  atEnd(): boolean;
}

/** Which of the newest rows are drawn, and how more of them come. */
export function useWindow({ talk, more, rows, whole, atEnd }: Drawn) {
  const [shown, setShown] = useState(WINDOW);
  const [cut] = useState(() => chunker());
  const chunks = useMemo(() => cut(rows), [cut, rows]);
  const first = useRef<string>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: where the reader is matters when rows change
  const drawn = useMemo(() => {
    if (whole) return chunks;
    const enough = newest(chunks, shown);
    const from = atEnd() ? -1 : chunks.findIndex(({ id }) => id === first.current);
    const kept = from >= 0 && chunks.length - from > enough.length ? chunks.slice(from) : enough;
    first.current = kept[0]?.id;
    return kept;
  }, [chunks, whole, shown]);
  const hidden = useMemo(() => rows.length - drawn.reduce((sum, chunk) => sum + chunk.rows.length, 0), [rows, drawn]);

  const asking = useRef(false);
  const now = useRef({ hidden, count: rows.length, more });
  now.current = { hidden, count: rows.length, more };

  /** `hold` notes what is being read, right before rows come in above it. */
  const showEarlier = useCallback(
    async (hold: () => void): Promise<void> => {
      if (now.current.hidden > 0) {
        hold();
        setShown((before) => Math.max(before, now.current.count - now.current.hidden) + WINDOW);
        return;
      }
      if (!now.current.more || asking.current) return;
      asking.current = true;
      try {
        const came = await talk.earlier(hold);
        setShown((before) => before + came + 1);
      } catch (error) {
        // The button stays, to be pressed again.
        toast(error);
      } finally {
        asking.current = false;
      }
    },
    [talk],
  );
  return { drawn, hidden, setShown, showEarlier };
}

interface JumpTo {
  jump?: Jump;
  /** Undefined until the conversation is there. */
  rows?: readonly ChatRow[];
  talk: Talk;
  more: boolean;
  log: React.RefObject<HTMLElement | null>;
  follow: Follow;
  setShown(grow: (shown: number) => number): void;
  /** Told of the row that was found: a look may have folded or hidden it. */
  onFound(id: string): void;
}

function rowOf(rows: readonly ChatRow[], { itemId, excerpt: said }: Jump): number {
  const byId = itemId ? rows.findIndex((row) => row.id === itemId) : -1;
  const words = excerpt(said, EXCERPT);
  if (byId >= 0 || !words) return byId;
  return rows.findIndex((row) => row.kind === "user" && excerpt(row.text, EXCERPT).startsWith(words));
}

/** Brings a message that was asked for into sight; gives its words when the conversation doesn't hold it any more. */
export function useJumpTo(wish: JumpTo): [string | undefined, () => void] {
  const { jump, rows, talk, more, log, follow, setShown, onFound } = wish;
  const [lost, setLost] = useState<string>();
  const [flash, setFlash] = useState("");
  const looked = useRef(0);
  const asking = useRef(false);
  /** The wish for which nothing older came. */
  const [dry, setDry] = useState(0);

  useEffect(() => {
    if (!jump || !rows || looked.current === jump.n || asking.current) return;
    const at = rowOf(rows, jump);
    if (at < 0 && more && dry !== jump.n) {
      // It may stand in the part that isn't read yet.
      asking.current = true;
      talk
        .earlier()
        .catch(() => 0)
        .then((came) => {
          asking.current = false;
          if (!came) setDry(jump.n);
        });
      return;
    }
    looked.current = jump.n;
    setLost(at < 0 ? jump.excerpt : undefined);
    if (at < 0) return;
    follow.leave();
    setShown((before) => Math.max(before, rows.length - at + ABOVE));
    onFound(rows[at]!.id);
    setFlash(rows[at]!.id);
  }, [jump, rows, talk, more, dry, follow, setShown, onFound]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the row may be drawn only later
  useLayoutEffect(() => {
    const row = flash && log.current?.querySelector<HTMLElement>(`[data-row="${CSS.escape(flash)}"]`);
    if (!row) return;
    row.scrollIntoView({ block: "center" });
    row.classList.add("flash");
    setTimeout(() => row.classList.remove("flash"), FLASH_MS);
    setFlash("");
  }, [flash, rows, log]);
  return [lost, () => setLost(undefined)];
}
