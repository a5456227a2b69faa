import { useAttempt } from "../../ui/useAttempt";
import { takeDraft } from "./drafts";

/** Sends the person's answer. A refusal is shown, and what they wrote stays. */
export function useAnswer(card: string) {
  const { busy, error, attempt } = useAttempt();
  const send = (answer: () => Promise<unknown>) =>
    attempt(async () => {
      // Its card may go before the answer is through.
      const putBack = takeDraft(card);
      try {
        await answer();
      } catch (failure) {
        putBack();
        throw failure;
      }
    });
  return { busy, error, send };
}
