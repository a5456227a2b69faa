// The picture beside every file name: a few letters, or a line drawing in a box of 24.
import { baseName } from "../../../shared/paths";
import { ICONS } from "../../ui/icons";

/**
 * Keyed by the whole file name in lower case, since fileIconName lowers the name before it looks
 * here; a key with a capital would never be found. These win over endings, so package.json gets
 * nodejs and not json. Each value must be a key of PICTURES, or the plain file is drawn.
 */
const FILES: Readonly<Record<string, string>> = {
  dockerfile: "docker",
  "package.json": "nodejs",
  "readme.md": "readme",
  readme: "readme",
  license: "license",
  "license.md": "license",
  ".gitignore": "git",
  ".gitattributes": "git",
  "tsconfig.json": "tsconfig",
  "jsconfig.json": "jsconfig",
  "pom.xml": "maven",
  "vite.config.ts": "vite",
  "vite.config.js": "vite",
  "pnpm-lock.yaml": "pnpm",
  "yarn.lock": "yarn",
  "package-lock.json": "npm",
  ".prettierrc": "prettier",
  ".eslintrc": "eslint",
  "eslint.config.js": "eslint",
  "eslint.config.mjs": "eslint",
};

/** Capitals in a box of 4 by 6, drawn with a square pen. */
const LETTERS: Readonly<Record<string, string>> = {
  A: "M0 6V0h4v6M0 3h4",
  C: "M4 0H0v6h4",
  D: "M0 0v6h2l2-2V2L2 0z",
  E: "M4 0H0v6h4M0 3h3",
  F: "M4 0H0v6M0 3h3",
  G: "M4 0H0v6h4V3H2",
  H: "M0 0v6M4 0v6M0 3h4",
  J: "M4 0v6H0V4",
  K: "M0 0v6M4 0L0 3l4 3",
  L: "M0 0v6h4",
  M: "M0 6V0l2 3 2-3v6",
  N: "M0 6V0l4 6V0",
  O: "M0 0h4v6H0z",
  P: "M0 6V0h4v3H0",
  R: "M0 6V0h4v3H0M2 3l2 3",
  S: "M4 0H0v3h4v3H0",
  T: "M0 0h4M2 0v6",
  V: "M0 0l2 6 2-6",
  W: "M0 0v6l2-3 2 3V0",
  X: "M0 0l4 6M4 0L0 6",
  Y: "M0 0l2 3 2-3M2 3v3",
  "+": "M0 3h4M2 1v4",
  "#": "M1 0v6M3 0v6M0 2h4M0 4h4",
};

/**
 * Centred on 12,12. It closes itself with z, so further strokes can be appended as long as they
 * begin with an absolute M, as eslint and graphql do.
 */
const HEXAGON = "M12 3l8 4.5v9L12 21l-8-4.5v-9z";
/**
 * Three ellipses with radii 10 and 4 around 12,12, turned by 0, 60 and 120 degrees. Each consists
 * of two half arcs, because an SVG arc that ends where it starts draws nothing.
 */
const ATOM =
  "M2 12a10 4 0 1 0 20 0a10 4 0 1 0-20 0M7 3.34a10 4 60 1 0 10 17.32a10 4 60 1 0-10-17.32M17 3.34a10 4 120 1 0-10 17.32a10 4 120 1 0 10-17.32";
/**
 * Shared by java and jar, which differ only in their tone.
 */
const CUP = "M5 9h11v7l-3 4H8l-3-4zM16 11h4v4h-4M8.5 2.5V6M12.5 2.5V6";
const CRATE = "M4 8l8-4 8 4v9l-8 4-8-4zM4 8l8 4 8-4M12 12v9";

/** A colour of the window, letters or a drawing, and which endings have it. */
const PICTURES: Readonly<Record<string, readonly [tone: string, mark: string, endings?: string]>> = {
  file: ["quiet", "M6 3h8l5 5v13H6zM14 3v5h5"],
  folder: ["wood", ICONS.folder],
  "folder-open": ["wood", "M3 19V5h6l2.5 3H19v3M3 19l3.5-8H22l-3.5 8z"],
  docker: ["think", "M2 12h20c0 5-4 8-10 8S2 17 2 12zM6 12V8h4v4M10 8h4v4M10 8V4h4v4"],
  nodejs: ["ok-text", HEXAGON],
  readme: ["think", ICONS.library],
  license: ["wood", "M7 9a5 5 0 1 0 10 0a5 5 0 1 0-10 0M9 13.5L7.5 21l4.5-2 4.5 2-1.5-7.5"],
  git: [
    "claude",
    "M4.5 5a2 2 0 1 0 4 0a2 2 0 1 0-4 0M4.5 19a2 2 0 1 0 4 0a2 2 0 1 0-4 0M15.5 8a2 2 0 1 0 4 0a2 2 0 1 0-4 0M6.5 7v10M17.5 10v2l-11 3",
  ],
  tsconfig: ["think", ICONS.gear],
  jsconfig: ["wood", ICONS.gear],
  maven: ["danger-text", "M"],
  vite: ["violet", "M13 2L5 14h6l-1 8 9-13h-6z"],
  pnpm: ["wood", "M4 4h4v4H4zM10 4h4v4h-4zM16 4h4v4h-4zM10 10h4v4h-4zM16 10h4v4h-4zM16 16h4v4h-4z"],
  yarn: ["think", "Y"],
  npm: ["danger-text", "N"],
  prettier: ["look", "M4 5h9M17 5h3M4 12h4M12 12h8M4 19h12"],
  eslint: ["violet", `${HEXAGON}M9 10l3-1.5 3 1.500v4L12 15.5 9 14z`],
  java: ["claude", CUP, "java"],
  jar: ["wood", CUP, "jar"],
  python: ["think", "PY", "py"],
  typescript: ["think", "TS", "ts mts cts"],
  react_ts: ["think", ATOM, "tsx"],
  javascript: ["wood", "JS", "js mjs cjs"],
  react: ["look", ATOM, "jsx"],
  json: ["wood", "M9 4H6.500v5.500L4 12l2.5 2.500V20H9M15 4h2.500v5.500L20 12l-2.5 2.500V20H15", "json"],
  markdown: ["violet", "M3 17V7l4 5 4-5v10M18 7v10M14.5 13.500L18 17l3.5-3.5", "md mdx"],
  html: ["claude", "M8 6l-6 6 6 6M16 6l6 6-6 6", "html htm"],
  css: ["violet", "#", "css"],
  sass: ["look", "S", "scss sass"],
  yaml: ["danger-text", "YM", "yml yaml"],
  toml: ["muted", "M7 4H4v16h3M17 4h3v16h-3M8.5 9h7M12 9v7", "toml"],
  xml: ["claude", ICONS.code, "xml"],
  svg: ["wood", "M3 15h5v5H3zM16 4h5v5h-5zM5.5 15c0-7 7-8.5 10.5-8.5", "svg"],
  image: ["ok-text", "M3 4h18v16H3zM3 16l5-5 5 5 3-3 5 5M16 8.500h.01", "png jpg jpeg gif webp ico"],
  console: ["ok-text", ICONS.terminal, "sh bash zsh"],
  go: ["think", "GO", "go"],
  rust: ["claude", "RS", "rs"],
  c: ["think", "C", "c h"],
  cpp: ["think", "C+", "cpp cc hpp"],
  csharp: ["violet", "C#", "cs"],
  kotlin: ["violet", "KT", "kt kts"],
  swift: ["claude", "SW", "swift"],
  php: ["violet", "PH", "php"],
  ruby: ["danger-text", "M7 4h10l4 5-9 11L3 9zM3 9h18", "rb"],
  database: ["wood", ICONS.data, "sql"],
  lock: ["quiet", "M5 11h14v9H5zM8 11V8a4 4 0 0 1 8 0v3", "lock"],
  vue: ["ok-text", "V", "vue"],
  svelte: ["claude", "S", "svelte"],
  pdf: ["danger-text", ICONS.file, "pdf"],
  zip: ["wood", CRATE, "zip gz tar"],
  log: ["quiet", ICONS.list, "log"],
  gradle: ["ok-text", "G", "gradle"],
  powershell: ["think", ICONS.terminal, "ps1"],
  lua: ["violet", ICONS.moon, "lua"],
  dart: ["think", "D", "dart"],
  scala: ["danger-text", "SC", "scala"],
  r: ["think", "R", "r"],
  perl: ["violet", "PL", "pl"],
  haskell: ["violet", "M7 4h2.500L17 20M12 11l-5 9", "hs"],
  tex: ["muted", "TX", "tex"],
  terraform: ["violet", "TF", "tf"],
  graphql: ["look", `${HEXAGON}M12 3l8 13.500H4z`, "graphql gql"],
  prisma: ["ok-text", "M11 3l8 13-11 5-4-6z", "prisma"],
  word: ["think", "W", "docx"],
  powerpoint: ["claude", "P", "pptx"],
  video: ["look", ICONS.run, "mp4 mov"],
  audio: [
    "look",
    "M9 18V5l11-2v12M3.5 18a2.75 2.75 0 1 0 5.5 0a2.75 2.75 0 1 0-5.5 0M14.5 15a2.75 2.75 0 1 0 5.5 0a2.75 2.75 0 1 0-5.5 0",
    "mp3 wav",
  ],
  font: ["muted", "A", "woff woff2 ttf"],
};

/**
 * Turns the table round: "ts mts cts" under typescript becomes three entries that lead to
 * typescript. Pictures without endings add nothing and are reached by name only. Were an ending
 * listed twice, the later picture would win.
 */
const BY_ENDING = new Map(
  Object.entries(PICTURES).flatMap(([icon, [, , endings]]) => endings?.split(" ").map((one) => [one, icon]) ?? []),
);

/**
 * The first answer counts: folder, whole name, ending, plain file. `open` matters for folders
 * only.
 */
export function fileIconName(path: string, folder = false, open = false): string {
  if (folder) return open ? "folder-open" : "folder";
  const name = baseName(path).toLowerCase();
  // A bare lookup would also find what each object inherits: a file called "constructor" would get
  // a function instead of an icon name.
  if (Object.hasOwn(FILES, name)) return FILES[name]!;
  const dot = name.lastIndexOf(".");
  // Above 0 rules out both no dot (-1) and a leading one (0), so .env is a plain file. Only the
  // last ending counts: archive.tar.gz is looked up as gz and gets zip.
  return (dot > 0 && BY_ENDING.get(name.slice(dot + 1))) || "file";
}

/**
 * FileIcon shows either box at 16 pixels with a pen of box / 12, so letters in a box of 12 and
 * drawings in one of 24 get equally thick lines.
 */
interface FilePicture {
  /**
   * The name of a CSS variable without its dashes; FileIcon wraps it in var().
   */
  tone: string;
  /** The side of the box that the strokes are drawn in. */
  box: number;
  /**
   * x and y shift the path within the box. FileIcon also uses x as the React key, so no two
   * strokes of a picture may share it.
   */
  strokes: { path: string; x: number; y: number }[];
}

/** The picture of an icon name; a name without one is drawn as a plain file. */
export function filePicture(icon: string): FilePicture {
  const [tone, mark] = PICTURES[icon] ?? PICTURES.file!;
  // The length alone tells the two kinds of mark apart: one or two signs are letters, anything
  // longer is path data.
  if (mark.length > 2) return { tone, box: 24, strokes: [{ path: mark, x: 0, y: 0 }] };
  // A letter is 4 wide in a box of 12. One alone starts at 4 and leaves 4 on both sides; two start
  // at 1 and 7, with 2 between them and 1 at each edge.
  const left = mark.length === 1 ? 4 : 1;
  // Letters are 6 high, so y = 3 centres them. Each sign of a mark needs an entry in LETTERS, or
  // its path is undefined.
  return { tone, box: 12, strokes: [...mark].map((letter, i) => ({ path: LETTERS[letter]!, x: left + 6 * i, y: 3 })) };
}
