import { useState } from "react";
import { errText } from "../../bridge/errors";

/** What takes a moment and may fail: whether it is under way, and why it failed the last time. */
export function useAttempt() {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const attempt = async (action: () => Promise<unknown>) => {
    setBusy(true);
    setError("");
    try {
      await action();
    } catch (failure) {
      setError(errText(failure));
    } finally {
      setBusy(false);
    }
  };
  return { busy, error, setError, attempt };
}
