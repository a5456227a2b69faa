/*
 * Shows what an agent waits on and sends the answer back through callbacks. A need of kind
 * "permission" shows the request's detail and two buttons, which pass the request's id and the
 * verdict to `actions.decide`. A need of another kind has only its title and the button to the
 * terminal, which is there in both cases.
 */
import { type Need, type NeedActions, needTitle } from "../shell/needs";

interface NeedPanelProps {
  need: Need;
  actions: NeedActions;
  onFinishInTerminal(): void;
  hint?: string;
  /** How far several questions are answered. */
  onProgress?(text: string): void;
}

/** What an agent waits on, with the ways to answer it. */
export function NeedPanel({ need, actions, onFinishInTerminal, hint }: NeedPanelProps) {
  return (
    <section className="box" style={{ padding: 12 }} aria-label={needTitle(need)}>
      <h3>{needTitle(need)}</h3>
      {need.kind === "permission" && (
        <>
          <pre>{need.request.detail}</pre>
          <button type="button" className="btn primary" onClick={() => actions.decide(need.request.id, "allow")}>
            Allow
          </button>{" "}
          <button type="button" className="btn" onClick={() => actions.decide(need.request.id, "deny")}>
            Deny
          </button>{" "}
        </>
      )}
      <button type="button" className="btn quiet" onClick={onFinishInTerminal}>
        Answer in terminal
      </button>
      {hint && <span className="note">{hint}</span>}
    </section>
  );
}
