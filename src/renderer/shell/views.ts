// Every folder that brings something into the window. The buttons of the bar across the top and the side panel's tabs
// stand in this order; a folder whose tab stands elsewhere than its button has a line for each.
import { accounts } from "../accounts/entry";
import { chat } from "../chat/entry";
import { code } from "../code/entry";
import { damage } from "../damage/entry";
import { diagrams } from "../diagrams/entry";
import { files } from "../files/entry";
import { forms } from "../forms/entry";
import { grid } from "../grid/entry";
import { handoff } from "../handoff/entry";
import { hire } from "../hire/entry";
import { identity, identityPage } from "../identity/entry";
import { library } from "../library/entry";
import { agentLibrary } from "../library/slips/entry";
import { looks } from "../looks/entry";
import { widgets } from "../looks/widgets/entry";
import { memory } from "../memory/entry";
import { notes } from "../notes/entry";
import { office } from "../office/entry";
import { palette, shortcuts, switcher } from "../palette/entry";
import { past } from "../past/entry";
import { preview, previewPage } from "../preview/entry";
import { projects } from "../projects/entry";
import { answers } from "../prompts/entry";
import { remote } from "../remote/entry";
import { settings } from "../settings/entry";
import type { View } from "../state/views";
import { subagents } from "../subagents/entry";
import { agentTerminals } from "../terminals/entry";
import { todos } from "../todos/entry";
import { traces } from "../traces/entry";
import { updates } from "../updates/entry";
import { usage } from "../usage/entry";
import { workflows } from "../workflows/entry";
import { runs } from "../workflows/ledger/entry";
import { agentRuns } from "../workflows/tab/entry";

/**
 * The order also decides who gets a key: the window's key handler asks each onKey in turn and
 * stops at the first that returns true, before it tries its own keys. If switcher and palette both
 * took the same key, switcher would get it, since it stands earlier. Chat parts and settings are
 * collected in this order once, when the start module loads, so an entry has to carry them by
 * then. Each start runs in this order whenever the window starts, and the stops it gives back run
 * in the same order at the end. An entry left out here gets none of this.
 */
export const VIEWS: readonly View[] = [
  projects,
  identity,
  hire,
  past,
  subagents,
  grid,
  handoff,
  notes,
  office,
  todos,
  workflows,
  runs,
  library,
  usage,
  chat,
  remote,
  diagrams,
  forms,
  agentTerminals,
  code,
  agentRuns,
  agentLibrary,
  memory,
  traces,
  files,
  preview,
  answers,
  switcher,
  palette,
  shortcuts,
  settings,
  previewPage,
  accounts,
  identityPage,
  damage,
  updates,
  looks,
  widgets,
];
