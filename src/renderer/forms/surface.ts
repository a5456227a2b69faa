// Reads a form that an agent wrote: A2UI messages, version 0.9. What isn't one that can be drawn gives nothing.
import { isRecord, parseJson } from "../../shared/clean";

const CATALOG = [
  "Text",
  "Row",
  "Column",
  "Card",
  "Divider",
  "Button",
  "TextField",
  "CheckBox",
  "ChoicePicker",
  "Slider",
] as const;

export type Data = Record<string, unknown>;

export interface A2uiComponent extends Data {
  id: string;
  component: (typeof CATALOG)[number];
}

export interface A2uiSurface {
  id: string;
  components: ReadonlyMap<string, A2uiComponent>;
  /** What the form begins with. */
  data: Data;
}

const MAX_DEPTH = 12;
/** Parents may share a child, and so draw it a million times. */
const MOST_DRAWN = 1_000;
/** Values that lie deeper can be read, but not written again. */
const MOST_NESTED = 100;

const isComponent = (value: unknown): value is A2uiComponent =>
  isRecord(value) && typeof value.id === "string" && (CATALOG as readonly unknown[]).includes(value.component);

const isShallow = (value: unknown, depth = 0): boolean =>
  typeof value !== "object" ||
  value === null ||
  (depth < MOST_NESTED && Object.values(value).every((each) => isShallow(each, depth + 1)));

/** One list of messages, a single one, or one a line. */
function messagesOf(text: string): Data[] | undefined {
  const whole = parseJson(text);
  const lines = () => text.split("\n").filter((line) => line.trim());
  const messages = whole === undefined ? lines().map(parseJson) : Array.isArray(whole) ? whole : [whole];
  return messages.length && messages.every(isRecord) && isShallow(messages) ? messages : undefined;
}

export const segments = (path: string): string[] => path.split("/").filter(Boolean);

/** The data with another value at the path; what it was given stays as it is. */
export function write(data: Data, path: string, value: unknown): Data {
  const [first, ...rest] = segments(path);
  if (first === undefined) return isRecord(value) ? value : data;
  const inner = Object.hasOwn(data, first) ? data[first] : undefined;
  const next = rest.length ? write(isRecord(inner) ? inner : {}, rest.join("/"), value) : value;
  return { ...data, [first]: next };
}

export function read(data: unknown, path: string): unknown {
  return segments(path).reduce((value, key) => {
    const isThere = Array.isArray(value) ? /^\d+$/.test(key) : isRecord(value) && Object.hasOwn(value, key);
    return isThere ? (value as Data)[key] : undefined;
  }, data);
}

/** The path that a value is bound to; a value that is written out has none. */
export const pathOf = (value: unknown): string | undefined =>
  isRecord(value) && typeof value.path === "string" ? value.path : undefined;

export function resolve(value: unknown, data: Data): unknown {
  const path = pathOf(value);
  return path === undefined ? value : read(data, path);
}

export const isBound = (value: unknown): boolean => segments(pathOf(value) ?? "").length > 0;

export const numberOr = (value: unknown, other: number): number => {
  const number = typeof value === "string" && value.trim() ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : other;
};

/** Where a slider stands. */
export const sliderValue = ({ value, min }: A2uiComponent, data: Data): number =>
  numberOr(resolve(value, data), numberOr(min, 0));

export function childrenOf({ children, child }: A2uiComponent): string[] {
  const all: unknown[] = Array.isArray(children) ? [...children, child] : [child];
  return all.filter((id) => typeof id === "string");
}

function isTree(components: A2uiSurface["components"]): boolean {
  let drawn = 0;
  const stands = (id: string, depth: number): boolean => {
    const component = components.get(id);
    return (
      component !== undefined &&
      depth < MAX_DEPTH &&
      ++drawn <= MOST_DRAWN &&
      childrenOf(component).every((child) => stands(child, depth + 1))
    );
  };
  return stands("root", 0);
}

export function parseSurface(text: string): A2uiSurface | undefined {
  const messages = messagesOf(text);
  const components = new Map<string, A2uiComponent>();
  let id = "";
  let data: Data = {};
  for (const { createSurface, updateComponents, updateDataModel } of messages ?? []) {
    if (isRecord(createSurface) && typeof createSurface.surfaceId === "string") id = createSurface.surfaceId;
    if (updateComponents !== undefined) {
      const { surfaceId, components: more } = isRecord(updateComponents) ? updateComponents : {};
      if (!Array.isArray(more) || !more.every(isComponent)) return undefined;
      if (typeof surfaceId === "string") id ||= surfaceId;
      for (const component of more) components.set(component.id, component);
    }
    if (updateDataModel !== undefined) {
      const { path = "/", value } = isRecord(updateDataModel) ? updateDataModel : {};
      if (typeof path !== "string") return undefined;
      data = write(data, path, value);
    }
  }
  return isTree(components) ? { id: id || "surface", components, data } : undefined;
}
