// Runs before each file of unit tests: those that share a process (`scripts/test.mjs`) share nothing else.
import { vi } from "vitest";

vi.useRealTimers();
vi.unstubAllGlobals();
vi.unstubAllEnvs();
vi.restoreAllMocks();
vi.resetModules();
