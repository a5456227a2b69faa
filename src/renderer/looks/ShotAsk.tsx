/*
 * Puts an agent's request for a picture of the window to the person and sends the answer back.
 * Requests and their endings come in through two subscriptions that write the same state, so a
 * later request replaces the one on screen. The dialog stands for as long as that state holds a
 * request.
 */
import { useEffect, useState } from "react";
import type { ShotAsk as Ask } from "../../shared/looks/state";
import { GuardedModal } from "../guard/GuardedModal";
import { useReadFirst } from "../prompts/useReadFirst";
import { Button, MainButton } from "../ui/Controls";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { together } from "../ui/together";
import "./shot-ask.css";

function Question({ ask: { id, agent }, onAnswer }: { ask: Ask; onAnswer(allowed: boolean): void }) {
  const readFirst = useReadFirst(id);
  return (
    <div className="ask shot-ask" {...readFirst}>
      <h2>{agent} wants to see the window</h2>
      <p>
        It would get one picture of what is on screen now, which can include your chats and todos. It is asked for when
        checking how a look turned out.
      </p>
      <div className="choices answers">
        <Button onClick={() => onAnswer(false)}>Not now</Button>
        <MainButton onClick={() => onAnswer(true)}>Allow once</MainButton>
      </div>
    </div>
  );
}

/** An agent asks for a picture of the window. The newest question stands; answered in any window, it goes from all. */
export function ShotAsk() {
  const [ask, setAsk] = useState<Ask>();
  useEffect(() => {
    // An ending counts only for the question it names: with question 7 on screen, the end of 6
    // leaves it there.
    return together(
      qm.onShotAsk(setAsk),
      qm.onShotOver((id) => setAsk((now) => (now?.id === id ? undefined : now))),
    );
  }, []);
  if (!ask) return null;
  // Closing the dialog comes here as a refusal, so a picture needs a press on "Allow once".
  const answer = (allowed: boolean) => {
    void run(() => qm.answerShot(ask.id, allowed));
    // The question goes without waiting for the call, whatever comes of it.
    setAsk(undefined);
  };
  return (
    <GuardedModal
      label={`Let ${ask.agent} see the window?`}
      className="dialog confirm"
      role="alertdialog"
      onClose={() => answer(false)}
    >
      <Question ask={ask} onAnswer={answer} />
    </GuardedModal>
  );
}
