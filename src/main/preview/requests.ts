/*
 * Answers what windows ask about agents' Previews and their sites by passing it on to the service,
 * with sizes and points cleaned on the way. Moves, input, answers and elements go to a Preview
 * that exists already, and come to nothing without one. Watching and loading may create a Preview,
 * so they check first that the agent exists. Requests about sites concern all agents and name
 * none.
 */
import type { Handlers } from "../../bridge/table";
import { isRecord } from "../../shared/clean";
import type { PreviewInput, PreviewPoint, PreviewSight } from "../../shared/preview";
import { Refusal } from "../../shared/refusal";
import { webAddress } from "../../shared/webAddress";
import type { Preview } from "./preview";
import type { Previews } from "./service";

interface RequestsDeps {
  previews: Previews;
  isAgent(id: string): boolean;
  disconnect(agentId: string): void;
}

const MOST = 4_000;
const number = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : 0);
/**
 * Rounds first and clamps after, so the bounds hold for the result: 99.6 with a least of 100 gives
 * 100, 9000 gives 4000, and a string or NaN counts as 0 and ends at the least.
 */
const within = (value: unknown, least: number, most: number) =>
  Math.min(Math.max(Math.round(number(value)), least), most);

/**
 * Anything but a record gives null, which the service takes as the end of the watching. An empty
 * record is still a sight: 100 by 100, scale 1, no touch.
 */
function cleanSight(sight: unknown): PreviewSight | null {
  if (!isRecord(sight)) return null;
  return {
    width: within(sight.width, 100, MOST),
    height: within(sight.height, 100, MOST),
    scale: Math.min(Math.max(number(sight.scale), 1), 4),
    touch: sight.touch === true,
  };
}

const cleanPoint = (at: unknown): PreviewPoint =>
  isRecord(at) ? { x: number(at.x), y: number(at.y) } : { x: 0, y: 0 };

export function previewRequests({ previews, isAgent, disconnect }: RequestsDeps): Handlers {
  const known = (agentId: string): Preview | undefined => previews.known(String(agentId));
  return {
    "preview:state": (_asker, agentId) => known(agentId)?.state() ?? null,
    "preview:watch"(asker, agentId, sight) {
      if (isAgent(agentId)) previews.watch(asker.id, agentId, cleanSight(sight));
    },
    async "preview:load"(_asker, agentId, address) {
      const url = webAddress(String(address));
      if (!isAgent(agentId)) throw new Refusal("This agent is gone.");
      if (!url) throw new Refusal("This is no address of a web page.");
      // Creates the Preview if there is none, so both refusals have to come before.
      await previews.of(agentId).load(url);
    },
    "preview:move": (_asker, agentId, move) => known(agentId)?.move(move),
    "preview:input": (_asker, agentId, input: PreviewInput) => known(agentId)?.now()?.input(input),
    "preview:answer": (_asker, agentId, question, answer) => known(agentId)?.answer(question, answer),
    "preview:element": async (_asker, agentId, at, picked) =>
      (await known(agentId)
        ?.now()
        ?.element(cleanPoint(at), picked === true)) ?? null,
    "browser:disconnect": (_asker, agentId) => disconnect(agentId),
    "preview:sites": () => previews.sites(),
    "preview:clear-site": (_asker, site) => previews.forget(site),
    "preview:clear-all": () => previews.forget(),
  };
}
