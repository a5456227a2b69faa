/*
 * Shows one agent's web page in a tab: an address bar on top, below it the live page or, without
 * one, a start screen with the running dev servers. The page state, the agent's activity and the
 * servers come from the shared store, looked up by the agent's id, while the chosen device and the
 * picking mode live in the tab itself. Both are passed to the address bar, which changes them, and
 * to the page, which obeys them. A notice covers part of the page for as long as the agent's last
 * command still counts as work.
 */
import { useEffect, useState } from "react";
import type { ListedAgent } from "../../shared/agents";
import type { DevServer } from "../../shared/devServer";
import type { BrowserActivity, PreviewState } from "../../shared/preview";
import { SmallButton, Wrong } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { keep, recall } from "../ui/memory";
import { qm } from "../ui/qm";
import { Empty } from "../ui/Room";
import { run } from "../ui/toasts";
import { listen } from "../ui/together";
import { AddressBar } from "./AddressBar";
import { workLeft } from "./activity";
import { isReload } from "./keys";
import { askState, loadPage, shortAddress, usePages } from "./page";
import { attachElement } from "./pick";
import { Questions } from "./Questions";
import { DEVICES, type Device } from "./sight";
import { WebPage } from "./WebPage";
import "./preview.css";

/**
 * Holds no agent id, so the last chosen device is remembered for all agents together.
 */
const DEVICE = "qm.previewDevice";
const NO_SERVERS: readonly DevServer[] = [];

/** Ends by itself when no further command comes. */
function useAtWork(activity: BrowserActivity | undefined): boolean {
  // Stands still between two timers: a new command doesn't refresh it.
  const [now, setNow] = useState(Date.now);
  // A command can be newer than `now`. With `now` at 40,000 and a command at 100,000, the larger
  // one counts and 30,000 ms are left; `now` alone would give 90,000.
  const left = workLeft(activity, Math.max(now, activity?.at ?? 0));
  useEffect(() => {
    // The delay is measured by the real clock, not by `now`: for a command at 100,000 and an
    // effect at 110,000 it is 20,000 ms. When it fires, the new `now` brings `left` down to 0 and
    // the notice goes.
    const timer = left > 0 ? setTimeout(() => setNow(Date.now()), workLeft(activity, Date.now())) : undefined;
    return () => clearTimeout(timer);
  }, [activity, left]);
  return left > 0;
}

/**
 * Listens on the whole document, in the capture phase, so it sees the key before the field that
 * holds the page's keyboard does. Two mounted tabs would both react.
 */
function useReloadKeys(agentId: string): void {
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const inside = (selector: string) => event.target instanceof Element && event.target.closest(selector) !== null;
      // Programs in a terminal have an F5 of their own.
      if (inside(".xterm") || !isReload(event, inside(".web-view"))) return;
      event.preventDefault();
      event.stopPropagation();
      // A key held down is still swallowed above, but reloads the page just once.
      if (!event.repeat) qm.movePreview(agentId, "reload");
    };
    return listen(document, "keydown", onKey, true);
  }, [agentId]);
}

function Start({ agent, servers }: { agent: ListedAgent; servers: readonly DevServer[] }) {
  // The caller has already dropped servers that aren't alive, so an empty list also covers an
  // agent whose servers have all stopped.
  if (!servers.length)
    return (
      <Empty icon="desktop" title="No page yet">
        When {agent.name} starts a dev server, you find it here. Or type an address above.
      </Empty>
    );
  return (
    <section className="web-start" aria-label="Dev servers">
      <h3>{agent.name} serves</h3>
      <ul className="spaced web-servers">
        {servers.map(({ port, url }) => (
          <li key={port}>
            <button type="button" className="list-row" onClick={() => loadPage(agent.id, url)}>
              <span className="text-ok dot live" />
              <span className="cut grow">{shortAddress(url)}</span>
              <OutlineIcon name="forward" size={14} />
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}

/** It lies over the page: one that got less room would change its size, and what is open there would close. */
function AtWork({ agent, activity }: { agent: ListedAgent; activity: BrowserActivity }) {
  return (
    <div className="across web-work" role="status">
      <span className="dot" />
      <span className="cut grow">
        <strong>{agent.name}</strong> {activity.action ?? "uses"} this page
      </span>
      <SmallButton
        title="Cut its browser tool off. The agent is told so when it tries again."
        onClick={() => run(() => qm.browserDisconnect(agent.id))}
      >
        Disconnect
      </SmallButton>
    </div>
  );
}

/**
 * An empty address alone doesn't mean that there is no page: a question can wait before any
 * address is known, and it is shown inside `WebPage`, so that has to be there.
 */
const hasPage = (state: PreviewState | undefined): state is PreviewState =>
  !!state && (state.url !== "" || state.loading || state.questions.length > 0);

/** The page that an agent builds, as it is now. */
export function PreviewTab({ agent }: { agent: ListedAgent }) {
  const { id, name } = agent;
  const state = usePages(({ states }) => states[id]);
  const activity = usePages(({ busy }) => busy[id]);
  const servers = (usePages(({ servers }) => servers[id]) ?? NO_SERVERS).filter(({ alive }) => alive);
  // A remembered id that no device has any more, or none at all, falls back to the first device.
  const [device, setDevice] = useState<Device>(() => DEVICES.find((one) => one.id === recall(DEVICE)) ?? DEVICES[0]!);
  const [picking, setPicking] = useState(false);
  const atWork = useAtWork(activity);
  useEffect(() => void run(() => askState(id)), [id]);
  useReloadKeys(id);

  const choose = (next: Device) => {
    keep(DEVICE, next.id);
    setDevice(next);
    // The agent's tool may have given the page another size.
    qm.movePreview(id, "resize");
  };

  return (
    <section className={`tall stack web-view ${atWork ? "at-work" : ""}`} aria-label={`Preview of ${name}`}>
      <AddressBar
        agentId={id}
        state={state}
        servers={servers}
        device={device}
        onDevice={choose}
        picking={picking}
        onPicking={setPicking}
      />
      {state?.failure && <Wrong className="web-failure">{state.failure}</Wrong>}
      {hasPage(state) ? (
        <WebPage
          agentId={id}
          agentName={name}
          state={state}
          device={device}
          picking={picking}
          onPick={(element) => {
            // Picking ends with the first element; the next click goes to the page again.
            setPicking(false);
            attachElement(id, element, device.label);
          }}
          onPickingOver={() => setPicking(false)}
        >
          {(fit, goOn) => (
            <Questions
              questions={state.questions}
              agentName={name}
              fit={fit}
              onAnswer={(question, answer) => {
                // `goOn` gives the keyboard back to the page only if the focus is still inside its
                // place. It is called right here, while the answered card still stands, because
                // the focus would be lost with the card.
                qm.answerPreview(id, question, answer);
                goOn();
              }}
            />
          )}
        </WebPage>
      ) : (
        <Start agent={agent} servers={servers} />
      )}
      {atWork && activity && <AtWork agent={agent} activity={activity} />}
    </section>
  );
}
