import type { WidgetData } from "../../../shared/looks/state";

type Hearer = (data: Partial<WidgetData>) => void;

/** Runs in a widget's page ahead of what the widget brings, so it can use nothing from outside itself. */
export function prelude(): void {
  const app = parent;
  const hearers: Hearer[] = [];
  let last: Partial<WidgetData> = {};
  const tell = (hearer: Hearer) => {
    try {
      hearer(last);
    } catch {
      // One that fails costs only itself.
    }
  };
  addEventListener("message", ({ source, data }: MessageEvent<Partial<WidgetData> | null>) => {
    if (source !== app || data?.type !== "data") return;
    for (const [name, value] of Object.entries(data.theme ?? {})) {
      if (/^--[a-z0-9-]+$/.test(name) && typeof value === "string") {
        document.documentElement.style.setProperty(name, value);
      }
    }
    last = data;
    for (const hearer of hearers) tell(hearer);
  });
  Object.assign(globalThis, {
    onData(hearer: Hearer) {
      hearers.push(hearer);
      tell(hearer);
    },
  });
}
