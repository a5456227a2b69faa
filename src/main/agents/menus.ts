// The program's own menus and prompts, offered to the person and answered for them. The screen is read in the agent's
// queue before every key, and only what the person has before them is answered.
import { setTimeout as pause } from "node:timers/promises";
import type { QuestionAnswer } from "../../shared/events";
import { menuKey, questionsKey } from "../../shared/prompts";
import { Refusal } from "../../shared/refusal";
import { typeable } from "../../shared/typed";
import type { AgentProvider, ScreenIo } from "../providers/provider";
import { type Agent, activityEvent } from "./agent";
import type { Control } from "./control";
import type { AgentsParts } from "./deps";
import { ProgramGone } from "./keyboard";
import type { RunningAgent } from "./roster";
import type { Run } from "./run";

const AFTER_CANCEL_MS = 300;
const NEED_WAIT_MS = 2_000;
const NEED_LOOK_MS = 100;
/** The option of a plan menu that goes on planning and takes words with it. */
const KEEP_PLANNING = 2;
const FEEDBACK_MS = 400;

export interface Menus {
  /** One look at the screen for a menu that has no card of its own. */
  look(agent: RunningAgent, screen: string): void;
  /** One look for the side question over the conversation; true when it was closed. */
  lookAside(agent: RunningAgent, screen: string): boolean;
  /** Here and below `read` is the key of the prompt that the person read: another one may have come since. */
  answer(agent: Agent, option: number, read?: string): Promise<void>;
  cancel(agent: Agent, read?: string): Promise<void>;
  answerPlan(agent: Agent, option: number, feedback?: string): Promise<void>;
  answerQuestions(agent: Agent, answers: QuestionAnswer[], read?: string): Promise<void>;
  answerTrust(agent: Agent, trust: boolean): Promise<void>;
  /** Esc on an open question or plan. */
  cancelNeed(agent: Agent): Promise<void>;
  closeAside(agent: Agent): Promise<void>;
}

export interface MenusDeps extends Pick<AgentsParts, "push" | "providerOf" | "eventsOf"> {
  control: Control;
}

export function createMenus({ push, providerOf, eventsOf, control }: MenusDeps): Menus {
  const cancelling = new WeakSet<Run>();
  const running = ({ run }: Agent): Run => {
    if (!run) throw new ProgramGone();
    return run;
  };

  /** Another card already shows what is on the screen. */
  const isCovered = ({ run: { prompts }, record }: RunningAgent, provider: AgentProvider) =>
    prompts.trust !== undefined ||
    prompts.trustAnswer === "under way" ||
    prompts.addingFolder ||
    prompts.plan !== undefined ||
    prompts.question ||
    eventsOf(provider)?.hasPending(record.id) === true;

  const needOpen = ({ prompts }: Run) => prompts.question || prompts.plan !== undefined;

  async function giveFeedback(io: ScreenIo, { keys }: AgentProvider, feedback: string) {
    await io.sleep(FEEDBACK_MS);
    io.write(keys.paste(feedback));
    await io.sleep(keys.submitDelayMs);
    io.write(keys.submit);
  }

  return {
    look(agent, screen) {
      const { run, record, turn } = agent;
      const provider = providerOf(record);
      const menu = provider.screen.genericMenu(screen);
      const covered = isCovered(agent, provider);
      const what = run.menus.update(covered ? null : menu);
      if (what === "withdraw") {
        push("terminal-menu", record.id, null);
        // Another card may ask the same now.
        if (turn.activity !== "permission" || covered) return;
        turn.activity = "thinking";
        push("agent-event", activityEvent(agent, "thinking"));
      }
      if (what === "offer" && menu) {
        const { highlighted: _highlighted, ...offered } = menu;
        push("terminal-menu", record.id, offered);
        turn.activity = "permission";
        push("agent-event", activityEvent(agent, "permission", menu.title));
      }
    },
    lookAside({ run, record }, screen) {
      const { screen: ui, keys } = providerOf(record);
      const overlay = ui.btwOverlay(screen);
      if (overlay && run.btw.closeWhenSeen) {
        run.btw.closeWhenSeen = false;
        run.keyboard
          .take((io) => {
            if (ui.btwOverlay(io.screen())) io.write(keys.cancel);
          })
          .catch(() => {});
        return true;
      }
      const shown = overlay ? JSON.stringify(overlay) : "";
      if (shown === run.btw.shown) return false;
      run.btw.shown = shown;
      push("btw", record.id, overlay);
      return false;
    },
    async answer(agent, option, read) {
      const run = running(agent);
      const { screen: ui } = providerOf(agent.record);
      const took = await run.keyboard.take(async (io) => {
        const menu = ui.genericMenu(io.screen());
        if (!menu || !run.menus.isOffered(menu, read)) throw new Refusal("That menu is gone.");
        run.menus.pressed();
        const detect = (screen: string) => {
          const now = ui.genericMenu(screen);
          return now && { highlighted: now.highlighted, key: menuKey(now) };
        };
        if (!(option in menu.options)) return false;
        const answered = await ui.answerMenu(io, detect, option);
        if (answered) run.menus.answered();
        return answered;
      });
      if (!took) throw new Refusal("Could not pick that option. Finish it in the Terminal tab.");
    },
    async cancel({ run, record }, read) {
      const { screen: ui, keys } = providerOf(record);
      await run?.keyboard.take(async (io) => {
        const menu = ui.genericMenu(io.screen());
        // Esc on a menu that went by itself would stop the turn.
        if (!menu || !run.menus.isOffered(menu, read)) return;
        run.menus.pressed();
        io.write(keys.cancel);
        await io.sleep(AFTER_CANCEL_MS);
        // Behind a rewind's confirmation stands the list again, which has no card.
        if (ui.rewindList(io.screen())) io.write(keys.cancel);
      });
    },
    async answerPlan(agent, option, feedback) {
      const run = running(agent);
      const provider = providerOf(agent.record);
      const { screen: ui } = provider;
      const words = typeable(feedback ?? "").trim();
      const took = await run.keyboard.take(async (io) => {
        const menu = ui.planMenu(io.screen());
        if (!menu || menu.options.join("\n") !== run.prompts.plan?.join("\n")) return false;
        if (words && ui.answerPlan) return ui.answerPlan(io, option, words);
        if (!(await ui.answerMenu(io, ui.planMenu, option))) return false;
        if (option === KEEP_PLANNING && words) await giveFeedback(io, provider, words);
        return true;
      });
      if (!took) throw new Refusal("Could not answer the plan menu; answer it in the terminal.");
    },
    async answerQuestions(agent, answers, read) {
      const { run, turn, record } = agent;
      const { screen: ui } = providerOf(record);
      const gone = new Refusal("That question is no longer open; answer it in the terminal.");
      if (!run || turn.questions.length === 0) throw gone;
      const took = await run.keyboard.take((io) => {
        const asked = questionsKey(turn.questions);
        if (!ui.parseAsk(io.screen()) || (read ?? asked) !== asked) throw gone;
        return ui.driveAnswers(io, turn.questions, answers);
      });
      if (!took) throw new Refusal("Could not answer the question menu; finish it in the terminal.");
    },
    async answerTrust({ run, record }, trust) {
      if (!run) return;
      const { screen: ui } = providerOf(record);
      run.prompts.refused = !trust;
      await run.keyboard.take((io) => ui.trustPrompt(io.screen()) && ui.answerTrust(io, trust)).catch(() => {});
    },
    async cancelNeed(agent) {
      const { run, record } = agent;
      if (run && cancelling.has(run)) return;
      if (!run || !needOpen(run)) throw new Refusal("That is no longer open.");
      cancelling.add(run);
      try {
        const { screen: ui, keys } = providerOf(record);
        await run.keyboard.take((io) => {
          // An answer may have been under way; Esc would then stop the turn that goes on.
          if (!ui.parseAsk(io.screen()) && !ui.planMenu(io.screen())) return;
          control.settleAfterEsc(agent);
          io.write(keys.cancel);
        });
        for (let waited = 0; waited < NEED_WAIT_MS; waited += NEED_LOOK_MS) {
          await pause(NEED_LOOK_MS);
          if (run.over || !needOpen(run)) return;
        }
        throw new Refusal("The program did not take Esc. Answer it in the terminal.");
      } finally {
        cancelling.delete(run);
      }
    },
    async closeAside({ run, record }) {
      const { screen: ui, keys } = providerOf(record);
      await run?.keyboard.take((io) => {
        if (ui.btwOverlay(io.screen())) io.write(keys.cancel);
        else run.btw.closeWhenSeen = true;
      });
    },
  };
}
