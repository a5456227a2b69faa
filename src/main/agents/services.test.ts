/*
 * Checks how the services' contributions to a launch or a prompt are gathered, and how single
 * questions find their one answerer. Each test registers plain functions on a fresh set of
 * services and reads back the combined result. Errors go to a silenced console, where they can be
 * counted.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import { createServices, type OwnServices } from "./services";

const agent = { id: "ann" } as AgentRecord;
const origin = { fromProgram: async () => true, isFromTimer: async () => false };
const broken = () => {
  throw new Error("broken");
};

let services: OwnServices;
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  services = createServices();
});
afterEach(() => {
  vi.restoreAllMocks();
});

test("what services add comes in their order, however long each takes; one that fails costs only itself", async () => {
  const slow = <T>(value: T) => new Promise<T>((done) => setTimeout(done, 20, value));
  services.addToLaunch(({ id }) => slow({ opening: `first, for ${id}` }));
  services.addToLaunch(broken);
  // Fails by a rejected promise, where the one above throws at once; both must be caught.
  services.addToLaunch(async () => broken());
  services.addToLaunch(() => undefined);
  services.addToLaunch((_, { office }) => ({ opening: office ? "last, with tools" : "last" }));
  const parts = await services.launchParts(agent, { office: true });
  expect(parts.map(({ opening }) => opening)).toEqual(["first, for ann", "last, with tools"]);
  expect(console.error).toHaveBeenCalledTimes(2);

  expect(await services.promptContext("ann", "go", origin)).toBeNull();
  services.addToPrompt((id, prompt) => slow(`${id} was told ${prompt}`));
  services.addToPrompt(broken);
  services.addToPrompt(() => " ");
  services.addToPrompt(() => "the task, nearest to the prompt's text");
  // Prompt parts stand last added first, the reverse of launch parts. The blank one leaves no
  // empty line.
  expect(await services.promptContext("ann", "go", origin)).toBe(
    "the task, nearest to the prompt's text\nann was told go",
  );
});

test("what a message decides has happened before anything else is said of it", async () => {
  let step = "Plan";
  services.addToPrompt(() => `You are on ${step}.`);
  // The wait lets a prompt part asked too early still say "Plan". For "hello" this fails after the
  // wait, and the other part is given all the same.
  services.answer({
    async decided(_, prompt) {
      await new Promise((done) => setTimeout(done, 5));
      if (prompt !== "approve") return broken();
      step = "Build";
      return "Your plan was approved.";
    },
  });
  expect(await services.promptContext("ann", "hello", origin)).toBe("You are on Plan.");
  expect(await services.promptContext("ann", "approve", origin)).toBe("Your plan was approved.\nYou are on Build.");
});

test("a question has one who answers it", () => {
  expect(services.ask.inRun("ann")).toBe(false);
  services.answer({ inRun: (id) => id === "ann" });
  // The refused call leaves nothing behind: its `officeUrl` is not taken either, and the first
  // `inRun` goes on answering.
  expect(() => services.answer({ officeUrl: () => "x", inRun: () => false })).toThrow("inRun is answered twice.");
  expect([services.ask.inRun("ann"), services.ask.officeUrl(), services.ask.blockEdit("ann", "a", "/")]).toEqual([
    true,
    "",
    null,
  ]);
});
