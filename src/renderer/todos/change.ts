// How the Todos window changes the board: it asks, and is drawn again once the board has changed.
import { createContext, useCallback, useContext, useMemo, useState } from "react";
import { errText } from "../../bridge/errors";
import { qm } from "../ui/qm";

type Todos = typeof qm.todos;

/** Whether it worked; a refusal shows at the top of the window. */
type Change = (ask: (todos: Todos, folder: string) => Promise<unknown>) => Promise<boolean>;

const ChangeContext = createContext<Change>(async () => false);
export const ChangeProvider = ChangeContext.Provider;
export const useChange = (): Change => useContext(ChangeContext);

export function useChanges(folder: string) {
  const [error, setError] = useState("");
  const change = useCallback<Change>(
    (ask) =>
      ask(qm.todos, folder).then(
        () => {
          setError("");
          return true;
        },
        (failure) => {
          setError(errText(failure));
          return false;
        },
      ),
    [folder],
  );
  return useMemo(() => ({ error, setError, change }), [error, change]);
}
