import { hint, keysOf } from "../ui/shortcuts";

/** Names the key that leads from the message to the card and back. */
export const CardKey = () => (
  <kbd className="text-quiet firm card-key" title={hint("answer")}>
    {keysOf("answer")}
  </kbd>
);
