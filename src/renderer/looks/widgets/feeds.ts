// What the widgets' data last was. The main process loads it; this is the page's copy.
import { create } from "zustand";
import type { FeedResult, Feeds } from "../../../shared/looks/state";
import { follow } from "../../state/follow";
import { qm } from "../../ui/qm";
import { together } from "../../ui/together";

const NONE: Record<string, FeedResult> = {};

const useAll = create<Feeds>(() => ({}));

/** By "current:" or "draft:" and the widget's id. */
export const useFeeds = (key: string): Record<string, FeedResult> => useAll((feeds) => feeds[key] ?? NONE);

export function followFeeds(): () => void {
  return together(
    // With another look there may be another widget of the same name, which gets nothing of the old one's.
    follow(async () => useAll.setState(await qm.widgetFeeds(), true), qm.onChatMod),
    qm.onWidgetFeed(({ key, feed, r }) => useAll.setState((feeds) => ({ [key]: { ...feeds[key], [feed]: r } }))),
    () => useAll.setState({}, true),
  );
}
