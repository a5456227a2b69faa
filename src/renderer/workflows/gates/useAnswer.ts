import { useState } from "react";
import { errText } from "../../../bridge/errors";
import { takeDraft } from "./drafts";

/** Sends the person's answer. A refusal is shown, and what they wrote stays. */
export function useAnswer(card: string) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const send = async (answer: () => Promise<unknown>) => {
    setBusy(true);
    setError(undefined);
    // Its card may go before the answer is through.
    const putBack = takeDraft(card);
    try {
      await answer();
    } catch (failure) {
      putBack();
      setError(errText(failure));
    }
    setBusy(false);
  };
  return { busy, error, send };
}
