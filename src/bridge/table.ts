// Every channel between the pages and the main process. `qm` on the page and the types of the handlers follow from it.
import { agents } from "./channels/agents";
import { chat } from "./channels/chat";
import { code } from "./channels/code";
import { files } from "./channels/files";
import { library } from "./channels/library";
import { looks } from "./channels/looks";
import { notes } from "./channels/notes";
import { preview } from "./channels/preview";
import { programs } from "./channels/programs";
import { projects } from "./channels/projects";
import { pushes } from "./channels/pushes";
import { terminals } from "./channels/terminals";
import { todos } from "./channels/todos";
import { updates } from "./channels/updates";
import { usage } from "./channels/usage";
import { workflows } from "./channels/workflows";
import type { Channel } from "./kinds";

export const table = {
  ...agents,
  ...chat,
  ...terminals,
  ...files,
  ...projects,
  ...programs,
  ...usage,
  ...updates,
  ...looks,
  ...preview,
  ...notes,
  ...todos,
  ...library,
  ...workflows,
  ...code,
  ...pushes,
};

export type Table = typeof table;
type Kind<C extends keyof Table> = Table[C]["kind"];
type OfKind<K> = { [C in keyof Table]: Kind<C> extends K ? C : never }[keyof Table];

export type AskChannel = OfKind<"ask">;
export type TellChannel = OfKind<"tell">;
export type PushChannel = OfKind<"push">;

// biome-ignore lint/suspicious/noExplicitAny: infers the function of any channel
type Fn<C extends keyof Table> = Table[C] extends Channel<any, any, infer F> ? F : never;
export type Args<C extends keyof Table> = Parameters<Fn<C>>;
export type Answer<C extends keyof Table> = Awaited<ReturnType<Fn<C>>>;

/** The page that asks: its id keys what belongs to its window. */
export interface Asker {
  id: string;
}

/** What stands behind a channel in the main process. Its arguments are a page's word: all but `texts` it cleans before use. */
export type Handler<C extends AskChannel | TellChannel> = (
  asker: Asker,
  ...args: Args<C>
) => Answer<C> | Promise<Answer<C>>;

/** A domain's part of the table; a channel that nobody handles refuses. */
export type Handlers = { [C in AskChannel | TellChannel]?: Handler<C> } & {
  /** For a developer at the page's console, and only there: `qm` doesn't reach it. */
  "debug:screen"?: (asker: Asker, id: string) => string;
};

export type Push = <C extends PushChannel>(channel: C, ...args: Args<C>) => void;
