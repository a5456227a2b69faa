import { useEffect, useRef, useState } from "react";
import { errText } from "../../../bridge/errors";
import type { OfferedSkill, SkillPlaces } from "../../../shared/library/skills";
import { showUnseen } from "../../../shared/unseen";
import { counted } from "../../../shared/words";
import { Button, Check, Field, Labelled, MainButton, SmallButton, Wrong } from "../../ui/Controls";
import { IconButton } from "../../ui/Icons";
import { withKeyboard } from "../../ui/keyboard";
import { qm } from "../../ui/qm";
import "./install.css";

interface SkillInstallProps {
  places?: SkillPlaces;
  onClose(): void;
  /** Lists the library anew; the new skills are there once it is done. */
  onInstalled(): Promise<unknown>;
  /** Links these skills into Claude Code's own folder. */
  onLinkClaude(ids: string[]): void;
}

type Stage = "ask" | "look" | "pick" | "run" | "done";

const KEPT_LINES = 80;
const STORE = <code>~/.agents/skills</code>;

/** Installs skills from a GitHub repository. */
export function SkillInstall({ places, onClose, onInstalled, onLinkClaude }: SkillInstallProps) {
  const [stage, setStage] = useState<Stage>("ask");
  const [repository, setRepository] = useState("");
  const [offered, setOffered] = useState<readonly OfferedSkill[]>([]);
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const [lines, setLines] = useState<readonly string[]>([]);
  const [failure, setFailure] = useState("");
  const [done, setDone] = useState<{ names: string[]; added: string[] }>({ names: [], added: [] });
  const wanted = repository.trim();

  useEffect(() => qm.onLibraryInstallLog((line) => setLines((before) => [...before.slice(-KEPT_LINES), line])), []);

  /** Goes back to `from` when it fails, with the reason. */
  const go = async (to: Stage, from: Stage, work: () => Promise<void>) => {
    setFailure("");
    setStage(to);
    try {
      await work();
    } catch (error) {
      setFailure(errText(error));
      setStage(from);
    }
  };
  const look = () =>
    go("look", "ask", async () => {
      const skills = await qm.library.installList(wanted);
      if (skills.length === 0) throw new Error("That repository holds no skills.");
      setTicked([]);
      setOffered(skills);
      setStage("pick");
    });
  const install = () =>
    go("run", "pick", async () => {
      setLines([]);
      const { names, added } = await qm.library.install(wanted, [...ticked]);
      await onInstalled();
      setDone({ names, added });
      setStage("done");
    });
  const tick = (name: string, on: boolean) =>
    setTicked(on ? [...ticked, name] : ticked.filter((other) => other !== name));

  return (
    <div className="box stack install" role="group" aria-label="Install skills">
      <header className="breaks">
        <strong className="grow">{stage === "done" ? `Installed ${done.names.join(", ")}` : "Install skills"}</strong>
        <IconButton icon="cross" className="small" label="Close" onClick={onClose} />
      </header>
      <Wrong>{failure}</Wrong>
      {(stage === "ask" || stage === "look") && (
        <Repository value={repository} looking={stage === "look"} onChange={setRepository} onLook={look} />
      )}
      {stage === "pick" && (
        <>
          <div className="stack offered">
            {offered.map(({ name, description }) => (
              <Check
                key={name}
                label={<strong>{showUnseen(name)}</strong>}
                note={showUnseen(description)}
                checked={ticked.includes(name)}
                onChange={(on) => tick(name, on)}
              />
            ))}
          </div>
          <div className="choices">
            <MainButton disabled={ticked.length === 0} onClick={install}>
              Install {counted(ticked.length, "skill")}
            </MainButton>
            <Button onClick={() => setStage("ask")}>Back</Button>
          </div>
        </>
      )}
      {stage === "run" && <Log lines={lines} />}
      {stage === "done" && <Done added={done.added} places={places} onClose={onClose} onLinkClaude={onLinkClaude} />}
    </div>
  );
}

interface RepositoryProps {
  value: string;
  looking: boolean;
  onChange(text: string): void;
  onLook(): void;
}

function Repository({ value, looking, onChange, onLook }: RepositoryProps) {
  const can = value.trim() !== "" && !looking;
  return (
    <>
      <Labelled label="A GitHub repository or a link">
        <Field
          ref={withKeyboard}
          placeholder="owner/repo"
          value={value}
          readOnly={looking}
          aria-disabled={looking}
          onChange={onChange}
          onKeyDown={(event) => event.key === "Enter" && can && onLook()}
        />
      </Labelled>
      <p className="note">
        <strong>Installs through the skills CLI</strong> (an npm package, run with npx), which reports installs to its
        maker. Skills land in {STORE}.
      </p>
      <div className="choices">
        <MainButton disabled={!can} onClick={onLook}>
          {looking ? "Looking…" : "Look inside"}
        </MainButton>
      </div>
    </>
  );
}

/** What the installer says; its last line stays in sight. */
function Log({ lines }: { lines: readonly string[] }) {
  const log = useRef<HTMLPreElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each line moves it
  useEffect(() => void log.current!.scrollTo(0, log.current!.scrollHeight), [lines]);
  return (
    <pre className="printed" ref={log} role="log" aria-live="polite">
      {lines.join("\n") || "Starting the skills CLI…"}
    </pre>
  );
}

interface DoneProps extends Pick<SkillInstallProps, "places" | "onClose" | "onLinkClaude"> {
  added: string[];
}

function Done({ added, places, onClose, onLinkClaude }: DoneProps) {
  const stateOf = (id: string) => places?.skills.find((skill) => skill.id === id)?.states.claude ?? "none";
  const unseen = added.filter((id) => stateOf(id) === "none");
  const one = added.length === 1;
  return (
    <>
      <p className="note">
        {added.length === 0
          ? "The library has these names already, so nothing was added to it."
          : `Added to the library as ${one ? "a link" : "links"}. Agents started from this app get ${one ? "it" : "them"} when ${one ? "it is" : "they are"} on for Claude.`}
      </p>
      {unseen.length > 0 && (
        <div className="box unseen">
          <p>
            <strong>Plain Claude Code does not see {unseen.length === 1 ? "it" : "them"} yet.</strong>{" "}
            {unseen.length === 1 ? "It is" : "They are"} in {STORE}, which Claude Code does not read. Antigravity does.
          </p>
          <SmallButton onClick={() => onLinkClaude(unseen)}>Link into ~/.claude/skills</SmallButton>
        </div>
      )}
      <div className="choices">
        <MainButton onClick={onClose}>Done</MainButton>
      </div>
    </>
  );
}
