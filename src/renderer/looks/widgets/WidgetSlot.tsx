import { useContext, useEffect, useRef, useState } from "react";
import type { Slot, Widget } from "../../../shared/looks/look";
import type { WidgetData } from "../../../shared/looks/state";
import { ShownContext } from "../../chat/useClock";
import { useAsk } from "../../state/attention";
import { useNeeds } from "../../state/held";
import { useChatMod, useShowsDraft } from "../../state/looks";
import { listen } from "../../ui/together";
import { addressOf, stamp } from "./address";
import { useFeeds } from "./feeds";
import { STOPPED } from "./keyboard";
import { useMeters, useSeries } from "./useNumbers";
import { useTheme } from "./useTheme";
import "./widgets.css";

interface SlotProps {
  slot: Slot;
  /** Whose numbers its widgets get. */
  agentId?: string;
}

/** The widgets that the look on screen has for one place. All chats stay in the page, and only the one in sight has any. */
export function WidgetSlot({ slot, agentId }: SlotProps) {
  const shown = useContext(ShownContext);
  const which = useShowsDraft() ? "draft" : "current";
  const { widgets } = useChatMod();
  const needs = useNeeds(agentId ?? "");
  const ask = useAsk(agentId);
  const here = shown ? widgets.filter((widget) => widget.slot === slot) : [];
  if (!here.length) return null;
  return (
    <div className="wd-slot" data-slot={slot} data-aside={needs.length > 0 || ask !== undefined || undefined}>
      {here.map((widget) => (
        // Other markup gets another frame: none ever goes to another page.
        <WidgetFrame
          key={`${which}:${widget.id}:${stamp(widget.html)}`}
          widget={widget}
          which={which}
          agentId={agentId}
        />
      ))}
    </div>
  );
}

/** One widget, in a page of its own. It is told what it asked for, and nobody listens to what it says. */
function WidgetFrame({ widget, which, agentId }: { widget: Widget; which: "current" | "draft"; agentId?: string }) {
  const { id, slot, html, height } = widget;
  const frame = useRef<HTMLIFrameElement>(null);
  const [loaded, setLoaded] = useState(false);
  const [stopped, setStopped] = useState(false);
  const theme = useTheme();
  const feeds = useFeeds(`${which}:${id}`);
  const numbers = JSON.stringify({ meters: useMeters(widget, agentId), series: useSeries(widget, agentId) });

  useEffect(() => {
    const stop = () => setStopped(true);
    const element = frame.current!;
    return listen(element, STOPPED, stop);
  }, []);
  useEffect(() => {
    if (!loaded || stopped) return;
    const data: WidgetData = { type: "data", ...JSON.parse(numbers), feeds, theme: JSON.parse(theme) };
    // A page in a sandbox has no origin that could be named.
    frame.current!.contentWindow!.postMessage(data, "*");
  }, [loaded, stopped, numbers, feeds, theme]);

  if (stopped) return null;
  return (
    <iframe
      ref={frame}
      className="wd-frame"
      title={`Widget ${id}`}
      src={addressOf(which, id, html)}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      tabIndex={-1}
      style={slot === "chat-behind" ? undefined : { height }}
      onLoad={() => setLoaded(true)}
    />
  );
}
