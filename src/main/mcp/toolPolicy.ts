// What the person lets the app's agents use: servers that are off, and tools that are allowed, asked about or denied.
import { entriesOf, isRecord } from "../../shared/clean";
import { mcpKey, OFFICE_SERVER, POLICIES, type Policy, type ToolRules } from "../../shared/mcp/tools";
import { Refusal } from "../../shared/refusal";
import { isFile, readJson, writeWhole } from "../base/files";
import { keepDamaged } from "../base/kept";
import type { PermissionRules } from "../providers/provider";

const SERVER = /^[\w.-]+$/;
/** A key never carries a pattern of arguments. */
const TOOL = /^[A-Za-z][\w.-]*$/;

const isPolicy = (value: unknown): value is Policy => POLICIES.includes(value as Policy);

export type ToolPolicy = ReturnType<typeof createToolPolicy>;

export function createToolPolicy(file: string) {
  const stored = readJson(file);
  if (!isRecord(stored) && isFile(file)) keepDamaged(file);
  const { off, policy } = isRecord(stored) ? stored : {};
  const names = Array.isArray(off) ? off.filter((name) => typeof name === "string" && SERVER.test(name)) : [];
  let rules: ToolRules = {
    off: [...new Set<string>(names)].filter((name) => name !== OFFICE_SERVER),
    policy: Object.fromEntries(
      entriesOf(policy).filter((entry): entry is [string, Policy] => TOOL.test(entry[0]) && isPolicy(entry[1])),
    ),
  };

  function change(next: ToolRules): void {
    writeWhole(file, JSON.stringify(next), 0o600);
    rules = next;
  }

  return {
    get: () => structuredClone(rules),
    setServer(name: string, on: boolean) {
      if (name === OFFICE_SERVER) {
        throw new Refusal("The office’s own server cannot be turned off: agents reach the office through it.");
      }
      if (!SERVER.test(name)) throw new Refusal(`"${name}" is not a server name.`);
      const others = rules.off.filter((other) => other !== name);
      change({ ...rules, off: on ? others : rules.off.includes(name) ? rules.off : [...others, name] });
    },
    /** Null leaves the tool to its program. */
    setTool(tool: string, policy: string | null) {
      if (!TOOL.test(tool)) throw new Refusal(`"${tool}" is not a tool name.`);
      if (policy !== null && !isPolicy(policy)) throw new Refusal("A tool is told Allow, Ask or Deny.");
      const left = new Map(Object.entries(rules.policy));
      if (policy === null) left.delete(tool);
      else left.set(tool, policy);
      change({ ...rules, policy: Object.fromEntries(left) });
    },
  };
}

/** The rules that go into a Claude Code agent's own settings. */
export function claudeRules(policy: ToolRules["policy"], off: readonly string[]): PermissionRules {
  const servers = off.filter((name) => SERVER.test(name) && name !== OFFICE_SERVER);
  const told = (which: Policy) => Object.keys(policy).filter((tool) => TOOL.test(tool) && policy[tool] === which);
  return {
    allow: told("allow"),
    ask: told("ask"),
    deny: [...servers.map((name) => `mcp__${mcpKey(name)}`), ...told("deny")],
  };
}

/** agy asks before each of its own tools, and knows no other rule. */
export const agyDenies = (policy: ToolRules["policy"], tool: string): boolean =>
  Object.hasOwn(policy, tool) && policy[tool] === "deny";
