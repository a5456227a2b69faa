/*
 * Shows where one server is listed, grouped by project, and offers to take it out of one place or
 * of several at once. A removal has two stages: planned fetches the steps over qm and words them
 * for the dialog, and the commit it returns sends that same plan back once the person agrees. The
 * wide options appear when there is more than one place, while the small button beside a place
 * handles that place alone. After a removal the parent is told through onRemoved, since nothing
 * here reloads the list.
 */
import { Fragment } from "react";
import type { Removal } from "../../../shared/mcp/connection";
import { type McpServerRow, needsConfirm } from "../../../shared/mcp/servers";
import { folderName } from "../../state/projects";
import { qm } from "../../ui/qm";
import { type RemovalAsk, RemoveFrom, type RemoveOption } from "../skills/RemoveFrom";

/**
 * A row without places stands for itself, so callers can loop over the result without a check for
 * undefined.
 */
export const placesOf = (row: McpServerRow): readonly McpServerRow[] => row.places ?? [row];

/**
 * The keys are Removal modes and go straight into the plan request, which is why McpPlaces can
 * cast the picked key back to Removal.
 */
const OPTIONS: readonly (RemoveOption & { key: Removal })[] = [
  { key: "projects", label: "Every project", icon: "layers", hint: "Keeps the entry in Claude Code’s own file" },
  {
    key: "all",
    label: "Every place",
    icon: "trash",
    tone: "danger",
    hint: "Removes it from Claude Code’s own file as well",
  },
  {
    key: "keep-global",
    label: "Keep one global, remove the project ones",
    icon: "pin",
    tone: "keep",
    hint: "Adds it to Claude Code’s own file first when it is not there",
  },
];

const FROM_HERE: readonly RemoveOption[] = [{ key: "one", label: "Remove from here" }];

/**
 * Turns a removal plan into what RemoveFrom displays. Only the mode "one" comes with a placeId
 * here; the other modes concern the server as a whole.
 */
async function planned(row: McpServerRow, mode: Removal, placeId?: string): Promise<RemovalAsk> {
  const plan = await qm.library.mcpRemovalPlan(row.id, mode, placeId);
  return {
    lines: plan.steps.map(({ action, path, project, repo }) => ({
      text: path,
      note: [
        action === "add-global" ? "adds it here first, so one global stays" : "removes it here",
        project && folderName(project),
        repo && "comes with the repo: git shows the change",
      ]
        .filter(Boolean)
        .join(" · "),
    })),
    left: plan.left,
    // Passes back the plan that was shown, so the request carries the very steps the person agreed
    // to.
    commit: () => qm.library.mcpRemoval(row.id, mode, placeId, plan),
  };
}

/**
 * Decides which places get a button of their own: an editable place from another source still gets
 * none.
 */
const isClaudes = ({ where }: McpServerRow) => where === "global" || where === "project";

function about(place: McpServerRow): string {
  // The confirm check comes first, so a place that has to ask is described that way whatever its
  // source.
  const from = needsConfirm(place)
    ? "comes with the repo · asks before it runs"
    : place.where === "global"
      ? "Claude Code’s own list"
      : place.where === "project"
        ? "a project’s list in Claude Code’s own file"
        : "its own list";
  return place.disabled ? `${from} · switched off in this file` : from;
}

/** Each file that lists a server, by project, and the ways to take it out. */
export function McpPlaces({ row, onRemoved }: { row: McpServerRow; onRemoved(): void }) {
  const places = placesOf(row);
  // A missing project becomes "", which gathers all such places in one section. Projects "/a",
  // none and "/a" give two sections, "/a" and "", in order of first appearance.
  const projects = [...new Set(places.map(({ project }) => project ?? ""))];
  return (
    <>
      {places.length > 1 && (
        <section>
          <h4>Take it out of</h4>
          <RemoveFrom
            name={row.name}
            options={OPTIONS}
            plan={(mode) => planned(row, mode as Removal)}
            onDone={onRemoved}
          />
        </section>
      )}
      {projects.map((project) => (
        <section key={project} className="mcp-places">
          <h4 className="baseline">
            {project ? folderName(project) : isClaudes(row) ? "Everywhere" : "Its own list"}{" "}
            <code className="faint cut" title={project || undefined}>
              {project || (isClaudes(row) && "Claude Code’s own file")}
            </code>
          </h4>
          {places
            .filter((place) => (place.project ?? "") === project)
            .map((place) => (
              <Fragment key={place.id}>
                <p className="place">
                  <code title={place.path}>{place.path || "the office itself"}</code>
                  <small>{about(place)}</small>
                </p>
                {place.editable && isClaudes(place) && (
                  <RemoveFrom
                    inline
                    name={row.name}
                    options={FROM_HERE}
                    plan={() => planned(row, "one", place.id)}
                    onDone={onRemoved}
                  />
                )}
              </Fragment>
            ))}
        </section>
      ))}
      {places.length > 1 && (
        <p className="note">
          Listed the same in each place: the same command or address and the same variable names. What the variables
          hold is never read, so one place could carry another account’s token. Open it in Entry (JSON) to see.
        </p>
      )}
    </>
  );
}
