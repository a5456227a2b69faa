import type { With } from "../../made";
import { createReadings } from "../readings";
import { createWidgetFeeds, loadingWidgets } from "./feeds";
import { fetchPublic } from "./fetch";
import { serveWidgets } from "./pages";

/** What the small pages in a chat look stand on: their own host name, the data they load, the figures they ask for. */
export function startWidgets({ services, looks, desktop, dispatch, push, quit }: With<"services" | "looks">): void {
  desktop.serve("qm-widget", serveWidgets(looks.state));

  const readings = createReadings();
  services.on("readings", readings.add);
  services.on("removed", readings.forget);

  const feeds = createWidgetFeeds({
    fetch: fetchPublic,
    onUpdate: (key, feed, r) => push("widget-feed", { key, feed, r }),
  });
  const sync = () => feeds.sync(loadingWidgets(looks.state()));
  sync();
  looks.onChange(sync);
  quit.onEnd(feeds.stop);

  dispatch.handle({
    "readings:series": (_asker, agentId, series) =>
      typeof agentId === "string" ? readings.values(agentId, series, Date.now()) : {},
    "widgetfeeds:get": feeds.state,
  });
}
