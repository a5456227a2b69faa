/*
 * Lists the identity profiles, lets the person add, edit or remove them, and ties one to the
 * current project. Each change builds a whole new identity object from the one in the store and
 * hands it to `saveIdentity`; nothing is altered in place. A single `edited` profile drives both
 * the form inside an existing row and the one for a new profile, so one form at most is open.
 */
import { useContext, useEffect, useState } from "react";
import { billboardLine } from "../../shared/identity";
import type { IdentityProfile } from "../../shared/projects";
import { loadIdentity, saveIdentity, useIdentity } from "../state/identity";
import { folderName, useFolder } from "../state/projects";
import { AskContext } from "../ui/AskContext";
import { Button, Select, SmallButton } from "../ui/Controls";
import { SettingLine } from "../ui/Setting";
import { run, toast } from "../ui/toasts";
import { ProfileForm } from "./ProfileForm";
import "./identity.css";

/** Who commits and which GitHub login acts, for each project. */
export function IdentityPane() {
  const ask = useContext(AskContext);
  const folder = useFolder();
  const state = useIdentity();
  // Holds the profile the form starts from, not what is being typed; undefined means that no form
  // is open.
  const [edited, setEdited] = useState<IdentityProfile>();
  useEffect(() => {
    // Somebody may have signed in since.
    loadIdentity().catch(() => {});
  }, []);
  if (!state) return null;
  const { identity, logins } = state;
  const { profiles, byProject } = identity;
  // Told by the id alone: a new profile gets a random id when the form opens and is in the list
  // just after it has been saved.
  const isNew = edited && !profiles.some(({ id }) => id === edited.id);

  const keep = (profile: IdentityProfile) => {
    // A new profile goes to the end, an edited one keeps its place.
    const next = isNew ? [...profiles, profile] : profiles.map((one) => (one.id === profile.id ? profile : one));
    // The form closes before the save is done. If the save fails, the profile as typed is put back
    // into `edited`, so the form opens again with nothing lost.
    setEdited(undefined);
    saveIdentity({ ...identity, profiles: next }).catch((error) => {
      toast(error);
      setEdited(profile);
    });
  };
  const remove = async ({ id, name }: IdentityProfile) => {
    const body = "Projects that use it go back to what this computer is set to.";
    // Saves nothing unless the answer is yes, so the list stays as it is when the question is
    // dismissed.
    if (!(await ask({ title: `Remove the profile ${name}?`, body, confirm: "Remove", danger: true }))) return;
    await run(() => saveIdentity({ ...identity, profiles: profiles.filter((one) => one.id !== id) }));
  };
  const pick = (id: string) => {
    if (!folder) return;
    // Takes the folder's entry out of a copy. With {"/a": "p1", "/b": "p2"} and "/a" open, the
    // empty choice saves {"/b": "p2"}, while picking "p3" adds "/a" again with that id.
    const { [folder]: _, ...others } = byProject;
    void run(() => saveIdentity({ ...identity, byProject: id ? { ...others, [folder]: id } : others }));
  };
  // The key gives each profile its own form instance. Without it, going from one profile to
  // another could keep the first one's text, as the form reads its profile just on mount.
  const form = edited && (
    <ProfileForm key={edited.id} profile={edited} logins={logins} onSave={keep} onCancel={() => setEdited(undefined)} />
  );

  return (
    <>
      <h3>Identity</h3>
      <p>Who commits and which GitHub login acts. Agents and terminals take a change at their next start.</p>
      {folder && profiles.length > 0 && (
        <SettingLine
          name="This project"
          about={`Who agents and terminals are in ${folderName(folder)}`}
          control={
            <Select
              label="Identity for this project"
              value={byProject[folder] ?? ""}
              choices={[
                { value: "", label: "As this computer is set" },
                ...profiles.map(({ id, name }) => ({ value: id, label: name })),
              ]}
              onChange={pick}
            />
          }
        />
      )}
      {profiles.map((profile) => {
        const { id, name, login, gitName, gitEmail } = profile;
        const isOut = billboardLine(profile, logins)?.out;
        return (
          <SettingLine
            key={id}
            name={name}
            about={
              <>
                {login} · {gitName} · {gitEmail}
                {isOut && <span className="out"> · signed out here: run gh auth login in a terminal</span>}
              </>
            }
            control={
              <>
                <SmallButton onClick={() => setEdited(profile)}>Edit</SmallButton>
                <button type="button" className="btn small danger soft" onClick={() => void remove(profile)}>
                  Remove
                </button>
              </>
            }
          >
            {edited?.id === id && form}
          </SettingLine>
        );
      })}
      {isNew ? (
        <SettingLine name="New profile" about="The login has to be signed in with GitHub's program gh">
          {form}
        </SettingLine>
      ) : (
        <Button
          onClick={() =>
            setEdited({ id: crypto.randomUUID(), name: "", login: logins[0]?.login ?? "", gitName: "", gitEmail: "" })
          }
        >
          Add profile
        </Button>
      )}
    </>
  );
}
