/*
 * Fills the place of a conversation that has no rows to show. While loading it stays empty at
 * first and draws the desk only if the wait grows long; otherwise it shows the agent's sprite with
 * a line that depends on whether the agent is asleep.
 */
import { useEffect, useState } from "react";
import { PixelSprite } from "../pixel/PixelImage";

const SLOW_MS = 150;
/**
 * From this size on the loading view also tells how much is read, rounded to whole units:
 * 1,572,864 bytes are 1.5 and show as 2 MB.
 */
const MIB = 1_048_576;

/** The agent at its desk, typing, while its conversation is read for the first time. */
function ChatLoading({ name, bytes }: { name: string; bytes: number }) {
  return (
    <div className="chat-loading" role="status">
      <svg width="64" height="48" viewBox="0 0 16 12" shapeRendering="crispEdges" aria-hidden="true">
        <path fill="var(--wood)" d="M1 9h14v1H1zM2 10h1v2H2zM13 10h1v2h-1z" />
        <path fill="var(--dim)" d="M10 4h5v4h-5zM12 8h1v1h-1z" />
        <path fill="var(--think)" d="M11 5h3v2h-3z" />
        <g className="cl-type">
          <path fill="var(--muted)" d="M4 2h3v3H4z" />
          <path fill="var(--accent)" d="M3 5h4v4H3zM7 7h2v1H7z" />
        </g>
      </svg>
      <p>Loading the conversation with {name}…</p>
      <div className="cl-track" />
      {bytes >= MIB && <small className="smaller">reading {Math.round(bytes / MIB)} MB</small>}
    </div>
  );
}

interface BlankProps {
  agentId: string;
  name: string;
  asleep: boolean;
  loading: boolean;
  bytes: number;
}

/** A conversation without rows: empty, or on its way. */
export function Blank({ agentId, name, asleep, loading, bytes }: BlankProps) {
  const [slow, setSlow] = useState(false);
  useEffect(() => {
    // Each new load begins without the desk, even when the one before it was slow.
    setSlow(false);
    if (!loading) return;
    const timer = setTimeout(() => setSlow(true), SLOW_MS);
    // A load that ends within the delay cancels the timer, so the desk doesn't flash up for a
    // moment.
    return () => clearTimeout(timer);
  }, [loading]);
  if (loading) return slow ? <ChatLoading name={name} bytes={bytes} /> : null;
  return (
    <div className="chat-empty">
      {/* biome-ignore lint/a11y/useValidAriaRole: its place in the office */}
      <PixelSprite name={agentId} role="senior" />
      <p>
        {asleep
          ? `${name} is asleep. Wake them to continue this conversation.`
          : `Say something to ${name}. The conversation appears here as it happens.`}
      </p>
    </div>
  );
}
