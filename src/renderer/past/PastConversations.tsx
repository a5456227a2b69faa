/*
 * Lists the folder's saved conversations, filters them by title and continues the chosen one.
 * `useSessions` first asks for the newest; the first search text that isn't blank sets `searched`,
 * which makes it ask for all, while the filter runs over whatever has arrived. A failed lookup
 * keeps the rows known for that folder and adds the reason with a retry. A choice goes to
 * `takeUp`, which is handed `tellOfWork` to leave a note in the chat when the agent's record names
 * an earlier branch.
 */
import { useEffect, useState } from "react";
import { errText } from "../../bridge/errors";
import type { AgentRecord } from "../../shared/agents";
import { sizeWords } from "../../shared/amounts";
import type { ListedSession } from "../../shared/chat";
import { agoRounded, MINUTE } from "../../shared/times";
import { addToChat } from "../chat/ownItems";
import { takeUp } from "../state/agentActions";
import { useFolder } from "../state/projects";
import { LinkButton, SearchField } from "../ui/Controls";
import { clockLabel, fullMoment, groupByDay } from "../ui/days";
import { withKeyboard } from "../ui/keyboard";
import { List, Row } from "../ui/List";
import { lookUp } from "../ui/lookUp";
import { qm } from "../ui/qm";
import { Empty, Room } from "../ui/Room";
import { listen, together } from "../ui/together";
import { useAttempt } from "../ui/useAttempt";
import "./past.css";

/**
 * A title that starts with exactly these words, capital included, gets the "review" pill, so the
 * text has to match what such conversations begin with.
 */
const REVIEW = "Review this change";
const DAY = { weekday: "long", month: "short", day: "numeric" } as const;
/** So many are told of before somebody searches. */
const NEWEST = 40;

/**
 * `whole` decides what an empty search result says: true means that nothing matches, false that
 * older conversations are still being looked for or, with a `problem`, couldn't be read.
 */
interface Found {
  sessions: readonly ListedSession[];
  /** Older ones than these aren't left out. */
  whole: boolean;
  /** Why there may be more. */
  problem?: string;
}

/** The project's saved conversations, at first only the newest; undefined while they are looked for. */
function useSessions(all: boolean): { found?: Found; again(): void } {
  const folder = useFolder();
  // The folder is kept with its result, so that a result can be told from one of a folder that was
  // left.
  const [last, setLast] = useState<Found & { folder: string }>();
  const [tries, setTries] = useState(0);
  // The updater form matters: the listeners below keep the `again` of the first render. If it
  // added 1 to the `tries` of that render, it would set the same 1 each time, and only the first
  // event would lead to a new lookup.
  const again = () => setTries((tries) => tries + 1);
  // Each says which agent goes on with it, and one may just have been closed in a terminal.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it does the same each time
  useEffect(() => together(qm.onAgents(again), listen(window, "focus", again)), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another try asks once more
  useEffect(() => {
    if (!folder) return;
    // Fewer than 40 rows from the limited lookup are taken to mean that nothing was cut off: 39
    // count as whole, 40 don't. With `all` the answer is whole at any length.
    const take = (sessions: ListedSession[]) => setLast({ folder, sessions, whole: all || sessions.length < NEWEST });
    // Rows already known for this folder stay, so a failed retry or wider search doesn't empty the
    // list; those of another folder are dropped.
    const fail = (error: unknown) =>
      setLast((known) => ({
        folder,
        sessions: known?.folder === folder ? known.sessions : [],
        whole: false,
        problem: errText(error),
      }));
    // What `lookUp` returns becomes the effect's cleanup, which React runs before the next lookup
    // and on unmount.
    return lookUp(() => qm.listHistory(folder, all), take, { fail });
  }, [folder, all, tries]);
  // After a change of folder this is undefined until the new result is in, so old rows don't
  // appear under the new folder. A change of `all` or `tries` keeps the last rows in view
  // meanwhile.
  return { found: last?.folder === folder ? last : undefined, again };
}

/**
 * Time and size have a floor: a conversation updated 10 seconds ago, or at a time ahead of the
 * clock, is shown as one minute old, and one of 300 bytes as 1024. `inUse` or a choice under way
 * disables the row; `agentName` only changes how the use is worded.
 */
function Conversation({ session, busy, onOpen }: { session: ListedSession; busy: boolean; onOpen(): void }) {
  const { title, updated, bytes, inUse, agentName } = session;
  const now = Date.now();
  return (
    <Row
      name={title}
      about={
        <span title={fullMoment(updated)}>
          {clockLabel(updated)} · {agoRounded(Math.min(updated, now - MINUTE), now)}
        </span>
      }
      title={
        agentName
          ? "An agent here already runs this conversation"
          : inUse
            ? "Close it in that terminal or editor first, then continue it here"
            : "Continue this conversation as a new agent"
      }
      disabled={inUse || busy}
      end={
        <>
          {inUse && <span className="pill work">{agentName ? `running as ${agentName}` : "open elsewhere"}</span>}
          {title.startsWith(REVIEW) && <span className="pill">review</span>}
          <span className="num size">{sizeWords(Math.max(1024, bytes))}</span>
        </>
      }
      onOpen={onOpen}
    />
  );
}

/** Its folder is new, though its conversation speaks of files. */
function tellOfWork({ id, earlier }: AgentRecord): void {
  // Without an earlier branch there is nothing to point to, and the chat gets no note.
  if (!earlier) return;
  // The suggested name is the branch without its `qm/`: `qm/ada` gives `ada`.
  const goOn = `Ask for that branch to be merged here, or hire an agent named ${earlier.replace("qm/", "")} to go on there.`;
  const text = `The earlier work of this conversation lies on the branch ${earlier}. ${goOn}`;
  addToChat(id, { kind: "note", id: `earlier ${earlier}`, at: Date.now(), event: "command", text });
}

/** What was said in this project before; a choice goes on with it as a new agent. */
export function PastConversations({ onClose }: { onClose(): void }) {
  const [search, setSearch] = useState("");
  // Goes from false to true and not back, so clearing the search keeps the full list and typing
  // again doesn't start another wide lookup.
  const [searched, setSearched] = useState(false);
  const { found: known, again } = useSessions(searched);
  const { sessions, whole, problem } = known ?? {};
  const { busy, attempt } = useAttempt();
  const wanted = search.trim().toLowerCase();
  // Only titles are searched, without regard to case, and blank text keeps them all. `found` is
  // empty both before the first result and when nothing matches; the view tells these apart by
  // `sessions` being undefined.
  const found = sessions?.filter(({ title }) => title.toLowerCase().includes(wanted)) ?? [];
  const choose = (id: string) => attempt(() => takeUp(id, tellOfWork));
  return (
    <Room
      title="Past conversations"
      lead={!!sessions?.length && `${whole ? "" : "the newest "}${sessions.length} in this folder`}
      slim
      className="past"
      onClose={onClose}
      bar={
        sessions?.length !== 0 && (
          <SearchField
            ref={withKeyboard}
            label="Search past conversations"
            placeholder="Search by what you asked…"
            value={search}
            onChange={(text) => {
              setSearch(text);
              if (text.trim()) setSearched(true);
            }}
          />
        )
      }
    >
      {problem && (
        <p className="past-note" role="alert">
          {sessions?.length ? "Older conversations can't be read" : "The saved conversations can't be read"}: {problem}{" "}
          <LinkButton onClick={again}>Try again</LinkButton>
        </p>
      )}
      {sessions?.length === 0 && !problem && (
        <Empty icon="history" title="Nothing saved for this folder yet">
          What you talk about with agents here is kept, also when they are removed.
        </Empty>
      )}
      {!sessions && <p className="past-note">Loading…</p>}
      {sessions && sessions.length > 0 && !found.length && (
        <p className="past-note">
          {whole
            ? "No conversation matches."
            : problem
              ? `None of the newest ${sessions.length} matches.`
              : "Searching older ones…"}
        </p>
      )}
      {found.length > 0 && (
        <List label="Past conversations">
          {groupByDay(found, ({ updated }) => updated, Date.now(), DAY).flatMap(({ label, items }) => [
            <h3 key={label} className="list-group">
              {label}
            </h3>,
            ...items.map((session) => (
              <Conversation key={session.id} session={session} busy={busy} onOpen={() => void choose(session.id)} />
            )),
          ])}
        </List>
      )}
    </Room>
  );
}
