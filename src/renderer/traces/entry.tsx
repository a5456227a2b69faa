/*
 * Describes the traces tab: its face, with the number of traces as a badge, and its content, whose
 * code is fetched by a dynamic import.
 */
import { useMail } from "../state/mail";
import type { View } from "../state/views";
import { late } from "../ui/late";
import { tracesOf } from "./traces";

/**
 * Merges a `traces` key into the layout's `Tabs` type.
 */
declare module "../state/layout" {
  interface Tabs {
    traces: object;
  }
}

const TracesView = late(() => import("./TracesView").then((file) => file.TracesView));

export const traces: View = {
  tab: {
    name: "traces",
    icon: "traces",
    useFace() {
      const count = useMail(({ messages }) => tracesOf(messages).length);
      // Zero becomes undefined: no badge.
      return { label: "Traces", about: "Messages between agents", badge: count || undefined };
    },
    Content: () => <TracesView />,
  },
};
