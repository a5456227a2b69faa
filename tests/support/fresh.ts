// Runs before each file of unit tests: they share processes, and nothing else.
import { vi } from "vitest";

vi.useRealTimers();
vi.unstubAllGlobals();
vi.unstubAllEnvs();
vi.restoreAllMocks();
vi.resetModules();

// By itself it gives up after a second, which anything may take on a busy computer.
const { waitFor } = vi;
vi.waitFor = (look, options) => waitFor(look, typeof options === "number" ? options : { timeout: 18_000, ...options });
