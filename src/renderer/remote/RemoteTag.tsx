import type { RemoteState } from "../../shared/events";

/** A phone in a box of 9 by 13 pixels, with its screen and its button left out. */
const PHONE = "M1 0h7v1h1v11h-1v1h-7v-1h-1v-11h1zM2 2v7h5v-7zM4 10v1h1v-1z";

const Phone = () => (
  <svg width={9} height={13} viewBox="0 0 9 13" shapeRendering="crispEdges" fill="currentColor" aria-hidden="true">
    <path fillRule="evenodd" d={PHONE} />
  </svg>
);

interface RemoteTagProps {
  state: Exclude<RemoteState, { state: "off" }>;
  /** Its program begins only when the agent wakes. */
  asleep: boolean;
  onClick?(): void;
}

function words({ state, asleep }: RemoteTagProps): [word: string, about: string] {
  if (state.state === "unavailable") return ["Not available", state.reason];
  if (state.state === "on") return ["Remote", "Continue this agent from your phone"];
  return asleep ? ["Remote", "Starts when the agent wakes"] : ["Starting", "Waiting for the link"];
}

/** How far an agent's remote control is; with `onClick` a button. */
export function RemoteTag(props: RemoteTagProps) {
  const { state, onClick } = props;
  const [word, about] = words(props);
  const tone = state.state === "on" ? "ok" : state.state === "unavailable" ? "bad" : "";
  const content = (
    <>
      {state.state !== "unavailable" && <Phone />}
      {word}
    </>
  );
  if (!onClick)
    return (
      <span className={`pill ${tone}`} title={about}>
        {content}
      </span>
    );
  return (
    <button type="button" className={`pill ${tone}`} title={about} aria-haspopup="dialog" onClick={onClick}>
      {content}
    </button>
  );
}
