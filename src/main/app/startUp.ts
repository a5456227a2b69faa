import { reasonOf } from "../../shared/failure";

/** The start of the app as a list of steps, each typed by what the steps before it gave. */
interface StartUp<Has> {
  /** Adds a step: what it takes out of its argument is what it needs, what it returns is there for all later steps. */
  step<Gives>(
    name: string,
    run: (has: Has) => Gives | Promise<Gives>,
  ): StartUp<Gives extends object ? Has & Gives : Has>;
  /** Runs the steps, each after the one before it has ended. A step that fails ends the start. */
  run(): Promise<Has>;
}

export function startUp<Has extends object>(has: Has): StartUp<Has> {
  const steps: { name: string; run(has: object): unknown }[] = [];
  const list = {
    step(name: string, run: (has: never) => unknown) {
      steps.push({ name, run: run as (has: object) => unknown });
      return list;
    },
    async run() {
      const all = { ...has };
      for (const { name, run } of steps) {
        try {
          Object.assign(all, await run(all));
          // For whoever measures the start; Node has marks of its own.
          performance.mark(`started ${name}`);
        } catch (error) {
          throw new Error(`Quillmoor could not start (${name}): ${reasonOf(error)}`, { cause: error });
        }
      }
      return all;
    },
  };
  return list as unknown as StartUp<Has>;
}
