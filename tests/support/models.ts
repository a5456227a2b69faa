// Runs before each file of tests: those that share a process each make the repositories they copy.
import { afterAll } from "vitest";
import { removeModels } from "../../src/main/git/fixture";

afterAll(removeModels);
