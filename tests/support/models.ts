// Files of these tests share a process, so a module's own `afterAll` belongs to the first of them alone.
import { afterAll } from "vitest";
import { removeModels } from "../../src/main/git/fixture";

afterAll(removeModels);
