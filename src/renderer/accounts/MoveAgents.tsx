/*
 * Shows the dialog that moves agents to another account, first as a plan and then as a list of how
 * far each one is. Which of the two appears depends on sent in the shared moves store and not on
 * state of the dialog, so closing it halfway and opening it again leads back to the progress. The
 * plan looks at the agents repeatedly, groups them into families, works out who leaves for the
 * chosen account and passes them to sendOff. After that the dialog just reads the store's reports.
 */
import { useContext, useEffect, useRef, useState } from "react";
import { accountColor, accountName, isUsable, planSwitch, type SwitchAgent } from "../../shared/accounts";
import type { Account, AccountRow } from "../../shared/projects";
import { counted } from "../../shared/words";
import { endsToo } from "../state/agentActions";
import { useSetting } from "../state/preferences";
import { folderName } from "../state/projects";
import { AskContext } from "../ui/AskContext";
import { Button, Check, Labelled, MainButton, QuietButton, Select, Spinner } from "../ui/Controls";
import { startClock, whileShown } from "../ui/clock";
import { OutlineIcon } from "../ui/Icons";
import { DialogHead, Modal } from "../ui/Modal";
import { qm } from "../ui/qm";
import { toast } from "../ui/toasts";
import { choiceOf } from "./AccountLine";
import { type Family, familiesOf, leavers, progressOf, sumOf, works } from "./families";
import { forgetMoves, sendOff, stopMoves, useMoves } from "./moves";
import "./accounts.css";

const LOOK_MS = 2_000;

/** Who moves is shown before anybody does, and how far each is after that. */
export function MoveAgents({ onClose }: { onClose(): void }) {
  const sent = useMoves((moves) => moves.sent);
  const close = () => {
    // Only a finished move is forgotten, so that the next opening starts with a new plan. One that
    // is still underway stays in the store.
    if (sent?.arrived) forgetMoves();
    onClose();
  };
  return (
    <Modal label="Move agents" className="move-agents" onClose={close}>
      <DialogHead title={sent ? `Moving to ${sent.to}` : "Move agents"} onClose={close} />
      {sent ? <Underway sent={sent} onClose={close} /> : <Plan onClose={close} />}
    </Modal>
  );
}

/**
 * Gives nothing until both lists are there, so the plan never works with half of them. The
 * accounts are fetched once, the agents again and again.
 */
function useLogins() {
  const [rows, setRows] = useState<AccountRow[]>();
  const [agents, setAgents] = useState<SwitchAgent[]>();
  useEffect(() => {
    const look = () => qm.accountAgents().then(setAgents, toast);
    qm.listAccounts().then(setRows, toast);
    void look();
    // What they are doing changes while the person thinks.
    return startClock(() => void look(), whileShown, LOOK_MS);
  }, []);
  return rows && agents && { rows, agents };
}

/**
 * An id counts only together with its provider, here and in isOn, so equal ids at two providers
 * stay apart.
 */
const keyOf = ({ provider, id }: Account) => `${provider}/${id}`;

/**
 * Only the target, the picks and stopWorking are state. The rest is worked out on each render, so
 * a fresh look at the agents changes the plan without anything to keep in step.
 */
function Plan({ onClose }: { onClose(): void }) {
  const ask = useContext(AskContext);
  const known = useLogins();
  const [chosen, choose] = useState<string>();
  /** Undefined until the person picks: all that aren't there. */
  const [picked, setPicked] = useState<ReadonlySet<string>>();
  const [stopWorking, setStopWorking] = useState(false);
  if (!known) {
    return (
      <div className="move-body">
        <Spinner label="Looking who is signed in" />
      </div>
    );
  }
  const { rows, agents } = known;
  const crowd = (row: AccountRow) => agents.filter((agent) => isOn(agent, row)).length;
  // Where the fewest are is where one moves to.
  const best = rows.filter(isUsable).sort((a, b) => crowd(a) - crowd(b))[0];
  // Falls back to the emptiest account while nothing is chosen, or when the choice is not among
  // the rows.
  const target = rows.find((row) => keyOf(row) === chosen) ?? best;
  if (!target) return <p className="move-body">No account is signed in. Sign in to one first.</p>;

  const families = familiesOf(agents.filter(({ provider }) => provider === target.provider));
  // Without picks, a family goes if at least one member is elsewhere: two on the target and one
  // not is enough. Once there is a set, it alone decides, and an empty set means nobody, which is
  // not the same as undefined.
  const isPicked = ({ top, members }: Family) => picked?.has(top.id) ?? members.some((one) => !isOn(one, target));
  const going = families.filter(isPicked);
  // Counts families with work among the picked ones, not single agents.
  const busy = going.filter(works).length;
  const moving = leavers(going, stopWorking);
  // A family moves as a whole, so the ids of its members go into the plan and not just that of its
  // top.
  const ids = moving.flatMap(({ members }) => members.map(({ id }) => id));
  const plan = planSwitch(agents, target.id, ({ provider }) => provider === target.provider, ids);
  const toggle = ({ top }: Family, on: boolean) => {
    // Starts from those going now, because picked may still be undefined. With A, B and C ticked
    // by default, unticking B stores A and C.
    const next = new Set(going.map((family) => family.top.id));
    if (on) next.add(top.id);
    else next.delete(top.id);
    setPicked(next);
  };
  const go = async () => {
    const leaving = [...plan.stop, ...plan.quiet];
    // Only agents that are online can lose something by being stopped, so endsToo is asked about
    // those alone.
    const running = leaving.filter(({ online }) => online).map(({ id }) => id);
    const stopped = await endsToo(running).catch(() => "");
    const question = {
      title: `Move ${counted(moving.length, "agent")}?`,
      body: `Whoever is awake starts again on the same conversation.${stopped}`,
      confirm: "Move",
    };
    // With nothing to warn of, the move starts without a question. A no to the question sends
    // nobody and leaves the plan as it was.
    if (!stopped || (await ask(question))) await sendOff(leaving, target.id, target.name, stopWorking);
  };
  // A Set keeps the order of first appearance, so the projects follow the order of the families. A
  // family is listed under the project of its top.
  const projects = [...new Set(families.map(({ top }) => top.project))];
  return (
    <>
      <div className="move-body">
        <Labelled label="To">
          <Select
            value={keyOf(target)}
            choices={rows.map((row) => ({ value: keyOf(row), label: choiceOf(row), disabled: !isUsable(row) }))}
            onChange={(login) => {
              choose(login);
              // The picks were made for the old target. Dropping them brings back the default for
              // the new one, where others may be there already or the provider may differ.
              setPicked(undefined);
            }}
          />
        </Labelled>
        {busy > 0 && (
          <Check
            label={`Also move the ${busy === 1 ? "one" : busy} at work`}
            note="Each is stopped, moved, and told to continue. Otherwise they stay where they are."
            checked={stopWorking}
            onChange={setStopWorking}
          />
        )}
        <div className="who">
          <span className="grow note">Who moves</span>
          <QuietButton onClick={() => setPicked(new Set(going.length ? [] : families.map(({ top }) => top.id)))}>
            {going.length ? "Pick nobody" : "Pick everybody"}
          </QuietButton>
        </div>
        {projects.map((project) => (
          <fieldset key={project}>
            <legend className="caption">{folderName(project)}</legend>
            {families
              .filter(({ top }) => top.project === project)
              .map((family) => (
                <Candidate
                  key={family.top.id}
                  family={family}
                  there={family.members.every((one) => isOn(one, target))}
                  picked={isPicked(family)}
                  stops={stopWorking}
                  onPick={(on) => toggle(family, on)}
                />
              ))}
          </fieldset>
        ))}
      </div>
      <div className="dialog-foot">
        <p className="grow note">
          {moving.length > 0 ? "Three move at a time" : "Nobody moves"}
          {busy > 0 && !stopWorking && ` · ${busy} at work ${busy === 1 ? "stays" : "stay"}`}
        </p>
        <Button onClick={onClose}>Cancel</Button>
        <MainButton disabled={moving.length === 0} onClick={go}>
          Move {moving.length > 0 && counted(moving.length, "agent")}
        </MainButton>
      </div>
    </>
  );
}

const isOn = ({ provider, account }: SwitchAgent, row: Account) => provider === row.provider && account === row.id;

interface CandidateProps {
  family: Family;
  /** It works on that login already. */
  there: boolean;
  picked: boolean;
  /** Who is at work is stopped, and moves as well. */
  stops: boolean;
  onPick(on: boolean): void;
}

/**
 * Work is checked first, so a busy family that is already there still reads as at work. Picked and
 * busy gives "at work, stays" without stops and "at work, stopped first" with it; picked, not busy
 * and already there gives "is there, starts anew".
 */
function doingOf({ family, there, picked, stops }: Omit<CandidateProps, "onPick">): string {
  if (works(family)) return !picked ? "at work" : stops ? "at work, stopped first" : "at work, stays";
  if (there && picked) return "is there, starts anew";
  return family.top.online ? "idle" : "asleep";
}

function Candidate({ onPick, ...facts }: CandidateProps) {
  const { family, picked, stops } = facts;
  const box = useRef<HTMLInputElement>(null);
  // A tick says that it moves.
  const stays = picked && !stops && works(family);
  useEffect(() => {
    // The half tick is a property of the DOM element with no HTML attribute, so it is set through
    // the ref after rendering. The input is always rendered, so the ref is filled by then.
    box.current!.indeterminate = stays;
  }, [stays]);
  return (
    <label className="check mover">
      <input ref={box} type="checkbox" checked={picked} onChange={({ target }) => onPick(target.checked)} />
      <span className="cut grow">{family.top.name}</span>
      <small>{doingOf(facts)}</small>
      <Login agent={family.top} />
    </label>
  );
}

/**
 * Shows where the agent is now, not where it would go.
 */
function Login({ agent: { account, provider } }: { agent: SwitchAgent }) {
  const accounts = useSetting("accounts");
  const ownNames = useSetting("ownNames");
  return (
    <span className="login">
      <span className="dot" style={{ color: accountColor(accounts, account) }} />
      <span className="cut">{accountName(accounts, account, provider, ownNames ?? {})}</span>
    </span>
  );
}

/**
 * Taken from the store, so it follows the store's shape. Null is left out because the progress is
 * drawn only once something was sent.
 */
type Sent = NonNullable<ReturnType<typeof useMoves.getState>["sent"]>;

function Underway({ sent, onClose }: { sent: Sent; onClose(): void }) {
  const reports = useMoves((moves) => moves.reports);
  // Built from the agents stored with the move and not from a new look, so the list keeps those
  // who were sent even after their account has changed.
  const all = familiesOf(sent.agents).map((family) => ({ family, ...progressOf(family, reports, sent.arrived) }));
  // Until all have arrived the foot offers to stop, and just once, as the button is disabled while
  // stopping. Then Done takes its place and runs the dialog's close, which clears the store.
  return (
    <>
      <ul className="move-body movers">
        {all.map(({ family, state, words, error }) => (
          <li key={family.top.id} className="mover" data-state={state}>
            <span className="sign">
              {(state === "moved" || state === "continued") && <OutlineIcon name="tick" size={14} />}
              {state === "failed" && <OutlineIcon name="cross" size={14} />}
              {(state === "stopping" || state === "starting") && <Spinner label={words} />}
            </span>
            <span className="cut grow">{family.top.name}</span>
            <small>{words}</small>
            {error && <p className="wrong">{error}</p>}
          </li>
        ))}
      </ul>
      <div className="dialog-foot">
        <p className="grow note" role="status">
          {sumOf(all)}
          {sent.stopping && !sent.arrived && " · those on their way arrive, nobody else leaves"}
        </p>
        {sent.arrived ? (
          <MainButton onClick={onClose}>Done</MainButton>
        ) : (
          <Button disabled={sent.stopping} onClick={stopMoves}>
            Stop moving
          </Button>
        )}
      </div>
    </>
  );
}
