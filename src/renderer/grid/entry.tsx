/*
 * Gives the window its grid button and, through the exported view's `start`, sets the grid's store
 * watching.
 */
import { useAgentsHere } from "../state/agents";
import { useLayout } from "../state/layout";
import { useFolder } from "../state/projects";
import type { View } from "../state/views";
import { IconButton } from "../ui/Icons";
import { toggleGrid, watchGrid } from "./store";

function GridButton() {
  const nobody = useAgentsHere().length === 0;
  const folder = useFolder();
  const on = useLayout((layout) => layout.grid);
  // This return must stay below the hooks, since React needs the same hooks called on every
  // render.
  if (nobody || folder === null) return null;
  return (
    <IconButton
      icon="grid"
      label="Grid"
      tip="Show every agent at once, with the last lines of its terminal"
      pressed={on}
      onClick={toggleGrid}
    />
  );
}

export const grid: View = { Header: GridButton, start: watchGrid };
