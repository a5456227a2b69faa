// What an agent means to do is no work yet.
import { join } from "node:path";
import { PLAN_FILE } from "../../shared/workflows/plan";
import { isBelow } from "../base/folders";

/** The plan that a program writes in its plan mode lies in its config folder: it shows none that it couldn't write. */
export const isOwnPlan = (file: string, configFolder: string | undefined): boolean =>
  configFolder !== undefined && isBelow(join(configFolder, "plans"), file);

/** That one, or the plan of the agent's task. */
export const isPlan = (file: string, configFolder: string | undefined): boolean =>
  file.endsWith(`/${PLAN_FILE}`) || isOwnPlan(file, configFolder);
