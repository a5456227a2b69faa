// The Code tab on the stage, as its tests look at it.
import type { Page } from "playwright-core";
import type { Repository } from "../stage/repository";
import type { Stage } from "../stage/stage";

export interface StageWindow extends Window {
  stage: Stage;
  repo: Repository;
  /** The agent did something. */
  work(): void;
  setWorking(working: boolean): void;
}

/** What tests ask of the page that shows it now. */
export const onCodeTab = (page: () => Page) => ({
  /** What the page asked of the main process on a channel, without the agent's id. */
  asked: (channel: string) =>
    page().evaluate(
      (name) =>
        (window as unknown as StageWindow).stage.asked
          .filter((request) => request.channel === name)
          .map((request) => request.args.slice(1).filter((arg) => arg !== undefined)),
      channel,
    ),
  inPage: <T>(action: (page: StageWindow) => T) => page().evaluate(`(${action})(window)`) as Promise<Awaited<T>>,
  button: (name: string | RegExp) => page().getByRole("button", { name }),
  /** The new side of the diff, or the editor's text. */
  lines: (part: string) => page().locator(`${part} .view-lines`).last(),
  /** Some sixty lines down: the editor takes each turn of the wheel for three. */
  async scroll(part: string): Promise<void> {
    await page().locator(part).hover();
    for (let i = 0; i < 20; i++) await page().mouse.wheel(0, 100);
  },
});
