import { ask, tell, texts, type } from "../kinds";

// The person's own terminals.
export const terminals = {
  "shell:open": ask("openShell", texts<(folder: string) => string>),
  "shell:close": tell("closeShell", texts<(id: string) => void>),
  "shell:list": ask("listShells", type<() => string[]>),
  "shell:processes": ask("shellProcesses", type<() => Record<string, { front: string; idle: string }>>),
};
