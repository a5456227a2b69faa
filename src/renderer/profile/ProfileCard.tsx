/*
 * Shows one agent's profile as a dialog: its figure, name and standing on top, then the controls
 * for what it runs with, its context, and its facts. ProfileCard gathers the live values from the
 * state hooks and hands them down as info and profile, so the smaller parts mostly just render.
 * Changes of login or model go the other way: through changeProgram to the main process by qm, and
 * only then into the local agent state. The profile arrives separately and may be undefined, in
 * which case its facts show a dash and the list of tools is left out.
 */
import { type ReactNode, useContext, useRef, useState } from "react";
import { accountColor, accountName, OWN_LOGIN } from "../../shared/accounts";
import type { AgentProfile, ListedAgent } from "../../shared/agents";
import { dollars, grouped, shortCount } from "../../shared/amounts";
import { parseMcpName } from "../../shared/mcp/tools";
import { modelOf, USUAL_MODELS } from "../../shared/models";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { ago, durationLabel } from "../../shared/times";
import { ModeChip } from "../chat/composer/ModeChip";
import { ModelChip } from "../chat/composer/ModelChip";
import { changeProgram, rename } from "../state/agentActions";
import { type AgentInfo, useInfoOf } from "../state/agentInfo";
import { changeAgent, useMode } from "../state/agents";
import { useStanding } from "../state/attention";
import { roleOf } from "../state/fold";
import { lookLimits } from "../state/limits";
import { useSetting } from "../state/preferences";
import { useProviders } from "../state/providers";
import { useActivity, useWorld } from "../state/world";
import { AskContext } from "../ui/AskContext";
import { shareLeft } from "../ui/allowance";
import { MenuItem, SmallButton } from "../ui/Controls";
import { IconButton, OutlineIcon } from "../ui/Icons";
import { DropMenu } from "../ui/Popup";
import { qm } from "../ui/qm";
import { run, toast } from "../ui/toasts";
import { WordBox } from "../ui/WordBox";
import type { CardForm } from "./cardPlace";
import { levelOf } from "./level";
import { Portrait } from "./Portrait";
import { useCardEnd, useCardKeyboard } from "./useCardEnd";
import { useProfile } from "./useProfile";
import "./profile.css";

/**
 * Multiplies the portrait's 16 by 24 pixels, so the docked form at 3 takes 48 by 72.
 */
const SCALE: Record<CardForm, number> = { full: 6, compact: 4, docked: 3 };

/**
 * Swaps the name for a text box while it is edited. onEnter only renames; the button comes back
 * when WordBox calls onClose.
 */
function Name({ agent }: { agent: ListedAgent }) {
  const [editing, setEditing] = useState(false);
  if (editing)
    return (
      <WordBox
        label="New name"
        value={agent.name}
        longest={20}
        onEnter={(text) => rename(agent.id, text)}
        onClose={() => setEditing(false)}
      />
    );
  return (
    <button type="button" className="lifts across card-name" data-hint="Rename" onClick={() => setEditing(true)}>
      <span className="cut">{agent.name}</span>
      <OutlineIcon name="pencil" size={12} />
    </button>
  );
}

/** The login that the agent runs on, where there are several. */
function LoginChip({ agent }: { agent: ListedAgent }) {
  // An empty account stands for the person's own login. The agent's state has undefined for it,
  // while the menu and setAccount use the empty string.
  const { id, provider = DEFAULT_PROVIDER, account = "" } = agent;
  const ask = useContext(AskContext);
  const accounts = useSetting("accounts");
  const ownNames = useSetting("ownNames");
  const providers = useProviders();
  const own = accounts.filter((one) => one.provider === provider);
  const can = providers?.find((one) => one.id === provider)?.capabilities.accounts;
  // Shows nothing until the providers are known, or where this provider has no accounts or none
  // was added. It has to stay below the hooks, which React needs to run in the same order on each
  // render.
  if (!can || !own.length) return null;
  const named = (login: string) => accountName(accounts, login, provider, ownNames) || OWN_LOGIN;
  const dot = (login: string) => <span className="dot" style={{ color: accountColor(accounts, login) }} />;
  const choose = (login: string) =>
    changeProgram(id, ask, async () => {
      // The local state follows only once setAccount has succeeded; if it rejects, the chip keeps
      // the old login. The limits come last, since they are looked up for the new login.
      await qm.setAccount(id, login);
      changeAgent(id, { account: login || undefined });
      await lookLimits(true);
    });
  return (
    <DropMenu
      label="Account"
      hint={`Runs on ${named(account)}`}
      className="chip-btn"
      place="drop"
      button={
        <>
          {dot(account)}
          <span className="cut">{named(account)}</span>
        </>
      }
    >
      {(close) =>
        ["", ...own.map((one) => one.id)].map((login) => (
          <MenuItem
            key={login}
            role="menuitemradio"
            aria-checked={login === account}
            onClick={() => {
              // The menu closes in either case, but picking the login already in use must not
              // start a change of program.
              close();
              if (login !== account) void choose(login);
            }}
          >
            {dot(login)}
            {named(login)}
          </MenuItem>
        ))
      }
    </DropMenu>
  );
}

/** What the agent runs with; each can be changed here. */
function Chips({ agent, info }: { agent: ListedAgent; info: AgentInfo }) {
  const { id, options = {} } = agent;
  const ask = useContext(AskContext);
  const mode = useMode(id);
  const shown = {
    ...info,
    // Until its program says what it runs with.
    model: info.model ?? modelOf(info.models ?? USUAL_MODELS, options.model)?.label ?? "Default model",
    effort: info.effort ?? options.effort ?? null,
  };
  return (
    <div className="wraps card-chips">
      <ModelChip
        info={shown}
        actions={{
          switchTo: (change, onBegin) =>
            void changeProgram(id, ask, async () => {
              // onBegin runs inside the callback, so the chip hears of a beginning only when
              // changeProgram really goes ahead.
              onBegin();
              await qm.reconfigure(id, change);
              // Runs after reconfigure has succeeded. The change is laid over the old options, so
              // a change of effort alone keeps the model.
              changeAgent(id, { options: { ...options, ...change } });
            }),
        }}
      />
      <ModeChip agentId={id} mode={mode} info={info} onError={toast} />
      <LoginChip agent={agent} />
    </div>
  );
}

/**
 * Turns the used share into what is left. An unknown share gives a dash and an empty bar, not 0%.
 * The button is hidden only when canCompact is exactly false, so an agent that hasn't reported it
 * still has the button. Pressing it sends "/compact" as an ordinary chat message, which is why it
 * waits until the agent has started and can switch.
 */
function Context({ id, info }: { id: string; info: AgentInfo }) {
  const { contextPct, canSwitch, canCompact, started } = info;
  return (
    <div className="card-context">
      <span className="caption">Context</span>
      <span className="num">{contextPct === null ? "–" : `${shareLeft(contextPct)}% left`}</span>
      {canCompact !== false && (
        <SmallButton
          data-hint={canSwitch ? "Summarise the conversation to free up context (/compact)" : "Available between turns"}
          disabled={!canSwitch || !started}
          onClick={() => run(() => qm.chatSend(id, "/compact"))}
        >
          Compact
        </SmallButton>
      )}
      <span className="card-bar">
        <i style={{ width: `${contextPct === null ? 0 : shareLeft(contextPct)}%` }} />
      </span>
    </div>
  );
}

/**
 * One name and value of the list; the note becomes the tooltip of the pair. The div around dt and
 * dd is allowed inside a dl and gives the pair one box to style.
 */
const Fact = ({ name, note, wide, children }: { name: string; note?: string; wide?: boolean; children: ReactNode }) => (
  <div title={note} className={wide ? "wide" : undefined}>
    <dt>{name}</dt>
    <dd>{children}</dd>
  </div>
);

/**
 * A missing date gives a dash, and an estimated one gets "≈" in front. The age is reckoned at the
 * time of rendering, so it moves on only with the next render.
 */
function hiredWords({ hiredAt, hiredEstimated }: AgentProfile): string {
  if (hiredAt === null) return "–";
  return `${hiredEstimated ? "≈ " : ""}${ago(hiredAt, Date.now())}`;
}

function Facts({ info, profile }: { info: AgentInfo; profile?: AgentProfile }) {
  // Only an undefined budget is left out; one of 0 is still shown beside the spending. budgetAlert
  // becomes a class name, hence the empty default.
  const { costUsd, budgetUsd, budgetAlert = "", tokens } = info;
  // Null and undefined both become a dash, also when the whole profile is absent. A count of 0 is
  // known and is shown as a number.
  const known = (key: "files" | "commits" | "turns" | "subagents") => {
    const count = profile?.[key] ?? undefined;
    return count === undefined ? "–" : grouped(count);
  };
  return (
    <dl className="card-facts">
      <Fact name="Spent" note="In this conversation">
        <span className={`cost ${budgetAlert}`}>
          {dollars(costUsd)}
          {budgetUsd !== undefined && <small> of {dollars(budgetUsd)}</small>}
        </span>
      </Fact>
      <Fact name="At work">{profile ? durationLabel(profile.workedMs) : "–"}</Fact>
      <Fact name="Lines">
        <span className="added">+{grouped(info.linesAdded)}</span>{" "}
        <span className="removed">−{grouped(info.linesRemoved)}</span>
      </Fact>
      <Fact name="Files changed">{known("files")}</Fact>
      <Fact name="Commits">{known("commits")}</Fact>
      <Fact name="Messages" note="What it was told">
        {known("turns")}
      </Fact>
      <Fact name="Subagents">{known("subagents")}</Fact>
      <Fact name="Hired">{profile ? hiredWords(profile) : "–"}</Fact>
      {tokens && (
        <Fact name="Tokens" wide>
          {shortCount(tokens.input)} <small>read</small> {shortCount(tokens.output)} <small>written</small>
        </Fact>
      )}
    </dl>
  );
}

/**
 * The caller decides on the variant. It sets the card's class, the portrait's scale and the
 * direction of the size button, which offers a smaller card only from "full".
 */
interface ProfileCardProps {
  agent: ListedAgent;
  variant: CardForm;
  onClose(): void;
  /** Over the office it can be made smaller and larger. */
  onSize?(): void;
}

/** Who an agent is, what it has done and what it runs with. Esc closes it, and whoever presses or writes elsewhere. */
export function ProfileCard({ agent, variant, onClose, onSize }: ProfileCardProps) {
  const { id, branch, cwd } = agent;
  const card = useRef<HTMLElement>(null);
  // onClose may be a new function on each render: the hook calls the latest one without setting
  // its listeners again.
  useCardEnd(card, onClose);
  // Moves the keyboard only if the card was opened from a visibly focused opener. The section's
  // tabIndex of -1 lets it take focus from code without becoming a Tab stop.
  useCardKeyboard(card);
  const activity = useActivity(id);
  const standing = useStanding(id);
  // An agent that isn't in the world counts as "senior"; the check with has is what makes the
  // non-null get after it hold.
  const role = useWorld(({ world }) => (world.has(id) ? roleOf(world.get(id)!) : "senior"));
  const info = useInfoOf(agent);
  const profile = useProfile(id);
  // Removed lines count like added ones: 200 added and 100 removed make 300, which is level 5 at
  // 0%.
  const { level, percent } = levelOf(info.linesAdded + info.linesRemoved);
  // A role given in info wins over the one from the world. MCP tools are listed by their bare tool
  // name with spaces for underscores, other tools as they are. The last row prefers the branch to
  // the folder, but its tooltip holds the full folder path either way.
  return (
    <section
      ref={card}
      className={`stack profile-card ${variant}`}
      role="dialog"
      data-beside=""
      aria-label={`${agent.name}'s profile`}
      tabIndex={-1}
    >
      <header>
        <Portrait id={id} figure={role} activity={activity} scale={SCALE[variant]} />
        <div className="grow stack card-who">
          <Name agent={agent} />
          <span className="text-muted card-role cut">{info.role ?? (role === "boss" ? "Boss" : "Senior")}</span>
          <span className="state-word" data-activity={standing.activity}>
            <span className="dot" />
            {standing.word}
          </span>
          <span className="card-level" title={`By the lines it changed: ${percent}% of the way to level ${level + 1}`}>
            Level {level}
            <span className="card-bar">
              <i style={{ width: `${percent}%` }} />
            </span>
          </span>
        </div>
        <div className="stack card-buttons">
          <IconButton icon="cross" className="small" label="Close the profile card" tip="Esc" onClick={onClose} />
          {onSize && (
            <IconButton
              icon={variant === "full" ? "shrink" : "expand"}
              className="small"
              label={variant === "full" ? "Smaller card" : "Larger card"}
              onClick={onSize}
            />
          )}
        </div>
      </header>
      <div className="scrolls stack card-body fade-below">
        <Chips agent={agent} info={info} />
        <Context id={id} info={info} />
        <Facts info={info} profile={profile} />
        {profile && profile.tools.length > 0 && (
          <p className="wraps card-tools">
            <span className="caption">Uses most</span>
            {profile.tools.map(([tool, count]) => (
              <span key={tool} className="tag cut" title={tool}>
                {grouped(count)} {parseMcpName(tool)?.tool.replaceAll("_", " ") ?? tool}
              </span>
            ))}
          </p>
        )}
        <p className="across gap-s text-quiet card-place cut" title={cwd} data-reveal={cwd} data-reveal-agent={id}>
          <OutlineIcon name={branch ? "workflow" : "folder"} size={12} />
          <span className="cut">{branch ?? cwd}</span>
        </p>
      </div>
    </section>
  );
}
