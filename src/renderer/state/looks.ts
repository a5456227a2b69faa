// The chat looks as this page knows them, and which one it shows.
import { create } from "zustand";
import { type ChatMod, EMPTY_MOD, isEmptyMod } from "../../shared/looks/look";
import type { ChatModState } from "../../shared/looks/state";
import { qm } from "../ui/qm";

interface Looks {
  state: ChatModState;
  /** The look in force is shown in the draft's place. */
  comparing: boolean;
}

const UNKNOWN: ChatModState = {
  current: EMPTY_MOD,
  draft: null,
  draftId: "",
  draftBy: null,
  draftWhy: "",
  versions: [],
  draftData: false,
  recent: [],
  aside: { current: false, draft: false },
};

const useLooks = create<Looks>(() => ({ state: UNKNOWN, comparing: false }));

const showsDraft = ({ state: { draft, aside }, comparing }: Looks): boolean =>
  draft !== null && !aside.draft && !comparing;
function shown(looks: Looks): ChatMod {
  const { draft, current, aside } = looks.state;
  if (showsDraft(looks)) return draft!;
  return aside.current ? EMPTY_MOD : current;
}

export const useChatModState = (): ChatModState => useLooks(({ state }) => state);
export const useComparing = (): boolean => useLooks(({ comparing }) => comparing);
/** The look on screen. */
export const useChatMod = (): ChatMod => useLooks(shown);
/** There is one in force or a draft, whichever of them is on screen. */
export const hasLook = (): boolean => {
  const { current, draft } = useLooks.getState().state;
  return !isEmptyMod(current) || (draft !== null && !isEmptyMod(draft));
};
/** There is one on screen, or one could come there with a click. */
export const hasLooks = (): boolean => hasLook() || useLooks.getState().state.versions.length > 0;
export const onLooks = (told: () => void): (() => void) => useLooks.subscribe(told);
export const useShowsDraft = (): boolean => useLooks(showsDraft);

export function setComparing(comparing: boolean): void {
  if (useLooks.getState().comparing !== comparing) useLooks.setState({ comparing });
}

const take = (state: ChatModState) => useLooks.setState(state.draft ? { state } : { state, comparing: false });

/** Loads the looks and follows them; what it returns stops that and forgets them. */
export function followLooks(): () => void {
  let told = false;
  const stop = qm.onChatMod((state) => {
    told = true;
    take(state);
  });
  qm.chatModState().then(
    (state) => told || take(state),
    // The next push tells.
    () => {},
  );
  return () => {
    told = true;
    stop();
    useLooks.setState({ state: UNKNOWN, comparing: false });
  };
}
