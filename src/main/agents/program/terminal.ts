// An agent's terminal as the windows see it: its output, its size, and the person's own keys.

import type { PtyBuffer } from "../../../shared/events";
import { LEAST_SIZE } from "../../../shared/terminalSize";
import { steadyNow } from "../../base/clock";
import { providerOf } from "../../providers/registry";
import type { Agent } from "../agent";
import type { Roster } from "../crew/roster";
import { byHand } from "../modes";
import type { Undelivered } from "../talk/undelivered";

const PEEK_LINES = 7;
const MAX_CELLS = 1_000;

/** Answers of a terminal view to a program's questions, which the helper's copy of the screen has answered already. */
const REPORT = /^(?:\x1b\[[?>=]?[\d;]*(?:[cnR]|\$y|t)|\x1b\][\d;]*[^\x07\x1b]*(?:\x07|\x1b\\)|\x1bP[^\x1b]*\x1b\\)+$/;
/** Reports of the pointer and of the focus: nobody typed them. */
const NO_KEYS = /^(?:\x1b\[[IO]|\x1b\[<[\d;]+[Mm]|\x1b\[M[\s\S]{3})+$/;

const PASTED = /\x1b\[200~([\s\S]*?)\x1b\[201~/g;
const MAX_PASTED = 10;
/** Control keys: one of them submits a text. */
const KEYS = /[\x00-\x1f]/;

export interface AgentTerminals {
  /** The person's own keys go straight to the program. */
  write(agent: Agent, data: string): void;
  resize(agent: Agent, cols: number, rows: number): void;
  buffer(agent: Agent): PtyBuffer;
  peek(ids: readonly string[], talk: boolean): Record<string, string[]>;
}

export function createAgentTerminals(roster: Roster, undelivered: Undelivered): AgentTerminals {
  return {
    write(agent, data) {
      const { stint, record } = agent;
      if (!stint || REPORT.test(data)) return;
      const at = Date.now();
      // First of all: the person waits for what the key does.
      stint.write(data);
      if (!NO_KEYS.test(data)) {
        const { screen } = providerOf(record);
        stint.typedAt = steadyNow();
        byHand(stint, screen.inRewind(stint.screen()));
        // Enter alone doesn't tell that the box is empty: it may have begun a new line.
        stint.mayHoldDraft = true;
        const pasted = [...data.matchAll(PASTED)].map(([, text = ""]) => text.replace(/\r\n?/g, "\n"));
        stint.pasted = [...stint.pasted, ...pasted].slice(-MAX_PASTED);
        const keys = data.replace(PASTED, "");
        if (KEYS.test(keys)) undelivered.keysPressed(agent, keys, screen.typedText(stint.screen()), at);
      }
    },
    resize(agent, cols, rows) {
      const fits = (cells: number) => Number.isInteger(cells) && cells > 0 && cells <= MAX_CELLS;
      if (!fits(cols) || !fits(rows)) return;
      agent.size = { cols: Math.max(cols, LEAST_SIZE.cols), rows: Math.max(rows, LEAST_SIZE.rows) };
      agent.stint?.resize(agent.size);
    },
    buffer: ({ output }) => output.buffer(),
    peek: (ids, talk) => Object.fromEntries(ids.map((id) => [id, lastOf(roster.byId(id), talk)])),
  };
}

function lastOf(agent: Agent | undefined, talk: boolean): string[] {
  const screen = agent?.stint?.screen();
  if (!agent || !screen) return [];
  return lastLines(talk ? providerOf(agent.record).screen.talkText(screen) : screen.text);
}

/** The last lines that say something. */
export const lastLines = (screen: string): string[] =>
  screen
    .split("\n")
    .map((line) => line.trimEnd())
    .filter((line) => !/^[\s─▔━]*$/.test(line))
    .slice(-PEEK_LINES);
