import { useEffect, useState } from "react";

/** The colours of the window that widgets are told, so that they look like a part of it. */
const THEME_VARS = [
  ...["--bg", "--panel", "--panel-2", "--line", "--ink", "--text", "--muted", "--accent"],
  ...["--ok", "--danger", "--think", "--violet", "--well"],
];

/** As JSON, which stays the same as long as the colours do. */
function themeNow(): string {
  const style = getComputedStyle(document.documentElement);
  const values = THEME_VARS.map((name) => [name, style.getPropertyValue(name).trim()] as const);
  return JSON.stringify(Object.fromEntries(values.filter(([, value]) => value)));
}

/** A look's style sheet can bring other colours, and comes when it may. */
export function useTheme(): string {
  const [theme, setTheme] = useState(themeNow);
  useEffect(() => {
    const look = () => setTheme(themeNow());
    const watch = new MutationObserver(look);
    watch.observe(document.head, { childList: true });
    look();
    return () => watch.disconnect();
  }, []);
  return theme;
}
