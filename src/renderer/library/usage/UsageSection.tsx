/*
 * Shows one of three usage pages under a row of tabs. The chosen tab lives in the shared showing
 * state, so a press goes through `show` and comes back as a new `tab`.
 */
import type { ComponentType } from "react";
import { Tabs } from "../../ui/Controls";
import { McpUsage } from "../mcp/McpUsage";
import { show, useShowing } from "../showing";
import { LibraryReach } from "./LibraryReach";
import { SkillUsage } from "./SkillUsage";

interface UsageTab {
  value: string;
  label: string;
  View: ComponentType;
}

const USAGE_TABS: readonly UsageTab[] = [
  { value: "skills", label: "Skills", View: SkillUsage },
  { value: "playbook", label: "Playbook", View: LibraryReach },
  { value: "mcp", label: "MCP and tools", View: McpUsage },
];

/** What agents did with all that they were given. */
export function UsageSection() {
  const tab = useShowing((showing) => showing.usage);
  // The `!` relies on each value that `usage` can take having an entry in `USAGE_TABS`. Only the
  // chosen page is mounted.
  const { View } = USAGE_TABS.find(({ value }) => value === tab)!;
  return (
    <div className="grow stack usage-section">
      <Tabs label="Usage of" value={tab} choices={USAGE_TABS} onChange={(usage) => show({ usage })} />
      <View />
    </div>
  );
}
