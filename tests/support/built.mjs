// Before the tests that start the app: the build that they all run.
import { ensureBuilt } from "../../scripts/build.mjs";

export const setup = () => void ensureBuilt();
