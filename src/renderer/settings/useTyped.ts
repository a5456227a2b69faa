import { type ChangeEvent, type KeyboardEvent, useEffect, useRef, useState } from "react";

/**
 * For a field whose text counts only as a whole, such as a path: half of it would hold already while it is typed. It is
 * kept when the person leaves the field, presses Enter or closes the window, and until then shows what was typed.
 */
export function useTyped(saved: string, keep: (text: string) => unknown) {
  const [typed, setTyped] = useState<string>();
  const latest = useRef<() => unknown>(undefined);
  latest.current = () => typed !== undefined && typed.trim() !== saved && keep(typed.trim());
  useEffect(() => () => void latest.current?.(), []);
  const done = async () => {
    await latest.current?.();
    // What was typed meanwhile is another text.
    setTyped((now) => (now === typed ? undefined : now));
  };
  return {
    value: typed ?? saved,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setTyped(target.value),
    onBlur: () => void done(),
    onKeyDown: (event: KeyboardEvent) => event.key === "Enter" && void done(),
  };
}
