/*
 * Draws a chip with the agent's permission mode and a menu to change it. A pick closes the menu
 * and goes to choose, which may first ask about a restart and then waits for qm.setMode; a failure
 * goes to onError as a sentence. The label and the tick follow the mode prop alone, so they move
 * only when the owner passes a new mode.
 */
import { useContext, useState } from "react";
import { errText } from "../../../bridge/errors";
import { isRisky, modeInfo, PICKABLE_MODES } from "../../../shared/modes";
import { mayRestart } from "../../state/agentActions";
import type { AgentInfo } from "../../state/agentInfo";
import { AskContext } from "../../ui/AskContext";
import { MenuItem } from "../../ui/Controls";
import { DropMenu } from "../../ui/Popup";
import { qm } from "../../ui/qm";
import { keysOf } from "../../ui/shortcuts";
import "./menus.css";

/**
 * The padding keeps leading zeros: 0x00ff88 prints as "ff88" and becomes "#00ff88".
 */
const css = (color: number) => `#${color.toString(16).padStart(6, "0")}`;

/** The modes on offer: skipping every question is only for an agent that can be started again into it. */
function offered({ modes, relaunch = [] }: AgentInfo) {
  // The fallback is for a missing list only; an empty one stays empty. Without relaunch, the empty
  // default drops every risky mode.
  return modes?.filter(({ id }) => !isRisky(id) || relaunch.includes(id)) ?? PICKABLE_MODES;
}

interface ModeChipProps {
  agentId: string;
  /** Unknown where it is left to a program that hasn't shown it yet. */
  mode?: string;
  info: AgentInfo;
  onError(sentence: string): void;
}

/** How much the agent may do without asking. */
export function ModeChip({ agentId, mode, info, onError }: ModeChipProps) {
  const ask = useContext(AskContext);
  const [switching, setSwitching] = useState(false);
  // The bare modeInfo() call supplies a dot colour while the mode is unknown.
  const { label, color } = mode ? modeInfo(mode) : { label: "mode ?", color: modeInfo().color };
  const choose = async (id: string) => {
    if (id === mode) return;
    // Only a definite false asks: with live missing the comparison is against undefined and the
    // switch goes ahead. A refusal returns before the chip turns busy.
    if (info.live?.includes(id) === false && !(await mayRestart(agentId, ask))) return;
    setSwitching(true);
    // The catch settles a rejection here, so the line after it ends the busy state on failure too.
    await qm.setMode(agentId, id).catch((error) => onError(errText(error)));
    setSwitching(false);
  };
  return (
    <DropMenu
      label="Permission mode"
      hint={`Permission mode: how much this agent may do without asking. ${keysOf("cycle-mode")} moves to the next one.`}
      className="chip-btn mode"
      place="drop above modes"
      busy={switching}
      button={
        <>
          <span className="dot" style={{ color: css(color) }} />
          <span className="cut">{switching ? "Switching…" : label}</span>
        </>
      }
    >
      {(close) =>
        offered(info).map((one) => (
          <MenuItem
            key={one.id}
            role="menuitemradio"
            aria-checked={one.id === mode}
            onClick={() => {
              close();
              void choose(one.id);
            }}
          >
            <span className="dot" style={{ color: css(one.color) }} />
            <span>
              {one.label}
              {one.id === mode && " ✓"}
              <span className="about">{one.blurb}</span>
            </span>
          </MenuItem>
        ))
      }
    </DropMenu>
  );
}
