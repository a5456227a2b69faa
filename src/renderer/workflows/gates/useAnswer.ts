import { useState } from "react";
import { errText } from "../../../bridge/errors";
import { forgetDraft } from "./drafts";

/** Sends the person's answer. A refusal is shown, and what they wrote stays. */
export function useAnswer(card: string) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const send = async (answer: () => Promise<unknown>) => {
    setBusy(true);
    setError(undefined);
    try {
      await answer();
      forgetDraft(card);
    } catch (failure) {
      setError(errText(failure));
    }
    setBusy(false);
  };
  return { busy, error, send };
}
