/*
 * Edits the defaults that the form for a new agent starts from: model, permissions, working
 * folder, and a model for each role. The provider chosen in the defaults decides which models and
 * permission modes are on offer. Changes go out as patches to the shared preferences; nothing is
 * held locally.
 */
import { patchGroup, patchPrefs, usePrefs } from "../state/preferences";
import { useProviders } from "../state/providers";
import { useRoles } from "../state/roles";
import { Labelled, Select } from "../ui/Controls";
import { Setting, SettingLine } from "../ui/Setting";

/** What a hire begins with. */
export function NewAgents() {
  const prefs = usePrefs();
  const providers = useProviders() ?? [];
  const roles = useRoles();
  // Falls back to the first provider when the preferred one isn't in the list, or when the
  // preferences aren't there yet.
  const program = providers.find(({ id }) => id === prefs?.defaults.provider) ?? providers[0];
  // Nothing is shown until there are both preferences and at least one provider, since the choices
  // below come from the provider.
  if (!prefs || !program) return null;
  const { defaults, roleModels } = prefs;
  const setRoleModel = (title: string, model: string) => {
    // Copies the map without this title, so the stored preferences aren't changed in place. The
    // map goes by the role's title, not its id.
    const { [title]: _, ...others } = roleModels;
    // The whole map is sent, not one entry: that is how an entry can be removed. With { Tester:
    // "x", Writer: "y" }, an empty choice for Tester sends { Writer: "y" }.
    void patchPrefs({ roleModels: model ? { ...others, [title]: model } : others });
  };
  // A role that names a model of its own keeps it.
  const open = roles.filter(({ options }) => !options.model);
  // Roles without an entry show the empty choice. If no role is open to a model, that setting is
  // left out altogether.
  return (
    <>
      <h3>New agents</h3>
      <p>What the form for a new agent begins with. You can change it there for each one.</p>
      <SettingLine
        name="Model"
        about={`What ${program.label} works with`}
        control={
          <Select
            label="Model"
            value={defaults.model}
            choices={program.models}
            onChange={(model) => patchGroup("defaults", { model })}
          />
        }
      />
      <SettingLine
        name="Permissions"
        about={program.hireModes.find(({ value }) => value === defaults.permissionMode)?.hint}
        control={
          <Select
            label="Permissions"
            value={defaults.permissionMode}
            choices={program.hireModes}
            onChange={(permissionMode) => patchGroup("defaults", { permissionMode })}
          />
        }
      />
      <Setting
        name="Work in my folder directly"
        about="No branch: agents edit your folder, and can overwrite each other there"
        on={defaults.inPlace}
        onChange={(inPlace) => patchGroup("defaults", { inPlace })}
      />
      {open.length > 0 && (
        <SettingLine name="Models for roles" about="Taken when you hire somebody for that role">
          <div className="role-models">
            {open.map(({ id, title }) => (
              <Labelled key={id} label={title}>
                <Select
                  label={`Model for ${title}`}
                  value={roleModels[title] ?? ""}
                  choices={program.models}
                  onChange={(model) => setRoleModel(title, model)}
                />
              </Labelled>
            ))}
          </div>
        </SettingLine>
      )}
    </>
  );
}
