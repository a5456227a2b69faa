/*
 * Gives the project's GitHub identity two places in the app: a chip in the header and a page in
 * the settings. The chip is drawn from the line that useIdentityLine returns and stays away while
 * there is none. A press opens the settings at the pane where the login can be changed.
 */
import { useIdentityLine } from "../state/identity";
import { open } from "../state/open";
import type { View } from "../state/views";
import { OutlineIcon } from "../ui/Icons";
import { late } from "../ui/late";
import "./identity.css";

const IdentityPane = late(() => import("./IdentityPane").then((file) => file.IdentityPane));

const ACTS = "The GitHub login agents and terminals act as in this project. Click to change it.";
const SIGNED_OUT = "This GitHub login is signed out on this machine. Click to fix it.";

/** Who the project's agents are on GitHub, when that isn't whoever the computer says. */
function IdentityChip() {
  const line = useIdentityLine();
  if (!line) return null;
  return (
    <button
      type="button"
      className={`pill identity-chip ${line.out ? "out" : ""}`}
      data-hint={line.out ? SIGNED_OUT : ACTS}
      onClick={() => open("settings", { pane: "identity" })}
    >
      <OutlineIcon name="tag" size={12} />
      <span className="cut">{line.text}</span>
    </button>
  );
}

export const identity: View = { Header: IdentityChip };

/**
 * The id is the same word the chip passes to open as its pane, so the two have to change together.
 */
export const identityPage: View = {
  settings: [{ id: "identity", label: "Identity", group: "Agents", icon: "tag", Pane: IdentityPane }],
};
