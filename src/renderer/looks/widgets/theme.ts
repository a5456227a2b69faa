/** The colours of the window that widgets are told, so that they look like a part of it. */
const THEME_VARS = [
  ...["--bg", "--panel", "--panel-2", "--line", "--ink", "--text", "--muted", "--accent"],
  ...["--ok", "--danger", "--think", "--violet", "--well"],
];

export function themeNow(): Record<string, string> {
  const style = getComputedStyle(document.documentElement);
  const values = THEME_VARS.map((name) => [name, style.getPropertyValue(name).trim()] as const);
  return Object.fromEntries(values.filter(([, value]) => value));
}
