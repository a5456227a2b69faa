import { homedir } from "node:os";
import { join } from "node:path";
import { lockInstance } from "../desktop";

const lock = await lockInstance(process.env.QM_HOME || join(homedir(), ".quillmoor"));
if (!lock) process.exit(0);
