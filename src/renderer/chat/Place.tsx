import { Activity, memo, useRef } from "react";
import { chatParts, type Here, type ReadAlong } from "./parts";

interface PlaceProps extends Here {
  of: "Behind" | "Top" | "End" | "Asks" | "Status" | "AboveBox";
  visible: boolean;
}

/** What other folders show in one place of a chat. Out of sight it asks for nothing and hears nothing. */
export const Place = memo(function Place({ of: place, visible, ...here }: PlaceProps) {
  const seen = useRef(visible);
  seen.current ||= visible;
  if (!seen.current) return null;
  return chatParts().map((parts, i) => {
    const Part = parts[place];
    return (
      Part && (
        // biome-ignore lint/suspicious/noArrayIndexKey: the table never changes
        <Activity key={i} mode={visible ? "visible" : "hidden"}>
          <Part {...here} />
        </Activity>
      )
    );
  });
});

/** Hands the conversation on to what reads along. */
export const Readers = memo(function Readers(conversation: ReadAlong) {
  return chatParts().map(({ Reads }, i) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: the table never changes
    return Reads && <Reads key={i} {...conversation} />;
  });
});
