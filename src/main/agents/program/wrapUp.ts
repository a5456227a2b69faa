interface WrapUpAgent {
  id: string;
  name: string;
  /** Its working folder. */
  folder: string;
  /** The agent works on a branch of its own: only such work is committed. */
  ownBranch: boolean;
}

export interface WrapUpDeps {
  /** The process of the agent's program; undefined when it isn't running. */
  pidOf(id: string): number | undefined;
  listProcs(pid: number): Promise<{ pid: number }[]>;
  /** Stops a process if it still is below `root`; false when it isn't. */
  stopProc(root: number, pid: number): Promise<boolean>;
  /** Whether anything in the folder isn't committed. */
  dirty(folder: string): Promise<boolean>;
  commit(folder: string, message: string): Promise<unknown>;
}

interface WrapUpResult {
  stopped: number;
  /** Names of the agents whose work was committed. */
  committed: string[];
  /** A line for each thing that went wrong. */
  failed: string[];
}

/**
 * Stops the commands that agents left running and commits their work, for all agents at once. After `timeoutMs` the
 * rest goes on unwatched.
 */
export async function wrapUp(
  agents: readonly WrapUpAgent[],
  deps: WrapUpDeps,
  options: { timeoutMs: number; commit: boolean },
): Promise<WrapUpResult> {
  const result: WrapUpResult = { stopped: 0, committed: [], failed: [] };

  async function wrapUpAgent({ id, name, folder, ownBranch }: WrapUpAgent) {
    const root = deps.pidOf(id);
    if (root !== undefined) {
      try {
        for (const { pid } of await deps.listProcs(root)) if (await deps.stopProc(root, pid)) result.stopped += 1;
      } catch {
        result.failed.push(`${name}: could not stop its commands`);
      }
    }
    if (!ownBranch || !options.commit) return;
    try {
      if (!(await deps.dirty(folder))) return;
      await deps.commit(folder, `chore(${name}): work in progress`);
      result.committed.push(name);
    } catch {
      result.failed.push(`${name}: could not commit`);
    }
  }

  let timer: NodeJS.Timeout | undefined;
  const late = new Promise((resolve) => {
    timer = setTimeout(resolve, options.timeoutMs);
  });
  await Promise.race([Promise.all(agents.map(wrapUpAgent)), late]);
  clearTimeout(timer);
  return result;
}
