// The window's line icons: one path each, in a box of 24, stroked in the colour of the text around them.

/** Draws a circle as a path. */
const o = (x: number, y: number, r: number) => `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;
/**
 * A rectangle from its top left corner, with z drawing the left side: box(3, 4, 18, 16) gives "M3
 * 4h18v16h-18z", which reaches to 21, 20. The stroke lies half outside that line, so shapes need a
 * margin to the edge of the 24 box.
 */
const box = (x: number, y: number, w: number, h: number) => `M${x} ${y}h${w}v${h}h${-w}z`;
/**
 * A page whose top right corner is cut from 14, 3 to 19, 8; the second stroke draws the fold.
 * Lines of text are added by the icons that use it.
 */
const SHEET = "M6 3h8l5 5v13H6zM14 3v5h5";
const WINDOW = box(3, 4, 18, 16);
/**
 * The outline alone; the icons add the pupil, and the hidden one a stroke across.
 */
const EYE = "M2 12c3-5 6.5-7 10-7s7 2 10 7c-3 5-6.5 7-10 7s-7-2-10-7z";

/**
 * Kept apart from the table because the markup for filled buttons uses the same path.
 */
const RUN_PATH = `${WINDOW}M10 8.5l5.5 3.5l-5.5 3.5z`;

/**
 * Each part begins with an absolute M, so parts can be joined in one string without moving each
 * other. Steps such as "h.01" are dots: the line has almost no length, and its square caps make it
 * as wide as the stroke. The `satisfies` check holds every value to a string while the keys stay
 * exact for the type below.
 */
export const ICONS = {
  looks: `${o(12, 12, 9)}M12 3v18M15 3.6v16.8M18 5.3v13.4`,
  history: `${o(12, 12, 9)}M12 7v5l3.5 2`,
  crew: `${o(9, 8, 3.5)}M3 20v-2.5c0-2.5 2-4 6-4s6 1.5 6 4V20M16 4.7a3.5 3.5 0 0 1 0 6.6M18 14c2 .6 3 1.8 3 3.5V20`,
  grid: `${box(4, 4, 6, 6)}${box(14, 4, 6, 6)}${box(4, 14, 6, 6)}${box(14, 14, 6, 6)}`,
  money: `${o(12, 12, 9)}M15 9c-.5-1-1.5-1.5-3-1.5-1.8 0-3 .8-3 2.2 0 3.3 6 1.3 6 4.6 0 1.4-1.2 2.2-3 2.2-1.5 0-2.5-.5-3-1.5M12 5.8v12.4`,
  week: `${box(4, 5, 16, 15)}M4 10h16M8 2.5v4M16 2.5v4`,
  plus: "M12 5v14M5 12h14",
  pin: "M9 3h6l-1 7 3.5 4h-11L10 10zM12 14v7",
  eye: `${EYE}${o(12, 12, 3)}`,
  list: "M9 6h11M9 12h11M9 18h11M4 6h.01M4 12h.01M4 18h.01",
  notes: `${SHEET}M9.5 12h6M9.5 16h3`,
  todo: `${box(4, 3, 16, 18)}M8 9l1.8 1.8L13 7.5M8 16h8`,
  workflow: `${box(3, 4, 6, 5)}${box(15, 4, 6, 5)}${box(9, 15, 6, 5)}M9 6.5h6M6 9v3h12V9M12 12v3`,
  library: "M12 6.5C10 5 7 4.5 3 4.5v14c4 0 7 .5 9 2 2-1.5 5-2 9-2v-14c-4 0-7 .5-9 2zM12 6.5v14",
  gear: `M3 6h9M18 6h3M3 12h3M12 12h9M3 18h11M20 18h1${o(15, 6, 2.5)}${o(9, 12, 2.5)}${o(17, 18, 2.5)}`,
  panel: `${box(3, 4, 18, 16)}M15 4v16`,
  expand: "M14 4h6v6M20 4l-7 7M10 20H4v-6M4 20l7-7",
  shrink: "M20 10h-6V4M14 10l7-7M4 14h6v6M10 14l-7 7",
  keyboard: `${box(2, 6, 20, 12)}M6 10h.01M10 10h.01M14 10h.01M18 10h.01M8 14h8`,
  pen: "M4 20l1-4.5L16 4.5l3.5 3.5L8.5 19zM13.5 7l3.5 3.5",
  line: "M5 19L19 5",
  arrow: "M5 19L19 5M10 5h9v9",
  rect: box(4, 6, 16, 12),
  ellipse: "M3 12a9 6.5 0 1 0 18 0a9 6.5 0 1 0 -18 0",
  text: "M5 8V5h14v3M12 5v14M9 19h6",
  hide: `${EYE}${o(12, 12, 3)}M4 4l16 16`,
  undo: "M8 5L4 9l4 4M4 9h10a5 5 0 0 1 0 10H9",
  redo: "M16 5l4 4-4 4M20 9H10a5 5 0 0 0 0 10h5",
  folder: "M3 19V5h6l2.5 3H21v11z",
  globe: `${o(12, 12, 9)}M3 12h18M12 3c-5 5-5 13 0 18M12 3c5 5 5 13 0 18`,
  layers: "M12 3l9 5-9 5-9-5zM3 12.5l9 5 9-5M3 17l9 5 9-5",
  unlink: "M9 7H7a5 5 0 0 0 0 10h2M15 7h2a5 5 0 0 1 0 10h-2M8.5 3l1 2M15.5 21l-1-2",
  trash: "M4 6h16M9 6V3h6v3M6 6l1 15h10l1-15M10 10v7M14 10v7",
  flag: "M5 21V4h14l-3.5 4.5L19 13H5",
  chevron: "M6 9l6 6 6-6",
  terminal: `${WINDOW}M7 9l3 3-3 3M12.5 15H17`,
  run: RUN_PATH,
  memory: `${box(5, 3, 14, 18)}M9 8h6M9 12h6M9 16h3`,
  plug: "M9 3v5M15 3v5M6 8h12v3a6 6 0 0 1-12 0zM12 17v4.5",
  search: `${o(10.5, 10.5, 6.5)}M15.5 15.5L21 21`,
  file: `${SHEET}M9.5 12h6M9.5 16h6`,
  tick: "M4 12.5l5 5L20 6.5",
  ticks: "M2 12.5l5 5L16 7M12 16.5l1 1L22.5 7",
  cross: "M5 5l14 14M19 5L5 19",
  back: "M20 12H4M10 6l-6 6 6 6",
  forward: "M4 12h16M14 6l6 6-6 6",
  reload: "M20 4v5.5h-5.5M19.5 9.5A8 8 0 1 0 20 13",
  pointer: "M5 3l14 7.5-6 2-2.5 6.5z",
  external: "M18 14v6H4V6h6M14 4h6v6M20 4l-9 9",
  desktop: `${box(3, 4, 18, 12)}M12 16v4M8 20h8`,
  tablet: `${box(5, 3, 14, 18)}M10.5 18h3`,
  phone: `${box(7, 3, 10, 18)}M11 18h2`,
  copy: `${box(9, 9, 11, 11)}M5 15H4V4h11v1`,
  qr: `${box(4, 4, 6, 6)}${box(14, 4, 6, 6)}${box(4, 14, 6, 6)}M14 14h2.5v2.5M20 14v2M14 20h2M19.5 20h.5`,
  power: "M12 3v8M7 6.5a8 8 0 1 0 10 0",
  office: "M4 21V3h10v18M14 10h6v11M2 21h20M8 7h2M8 11h2M8 15h2M17 14h.01M17 17h.01",
  chat: "M4 4h16v12H9.5L4 20.5z",
  code: "M7 7l-5 5 5 5M17 7l5 5-5 5M14 5l-4 14",
  moon: "M20 14.5A8.5 8.5 0 1 1 9.5 4a7 7 0 0 0 10.5 10.5z",
  clone: `${box(3, 3, 8, 8)}${box(13, 13, 8, 8)}M14 6h4.5v4M10 18H5.5v-4`,
  handoff: "M3 12h12M10 7l5 5-5 5M20 4v16",
  pencil: "M5 19.5l.8-3.8L16 5.5l2.8 2.8L8.7 18.6zM5 21.5h7",
  tag: `M3 3h9l9 9-9 9-9-9z${o(8, 8, 1)}`,
  data: "M4 6a8 3 0 1 0 16 0a8 3 0 1 0 -16 0M4 6v12a8 3 0 0 0 16 0V6M4 12a8 3 0 0 0 16 0",
  traces: "M3 8h17M16 4l4 4-4 4M21 16H4M8 12l-4 4 4 4",
} as const satisfies Record<string, string>;

/**
 * Follows the table's keys, so renaming or removing an icon shows up as a type error wherever its
 * name is used.
 */
export type IconName = keyof typeof ICONS;

/**
 * The width is in units of the 24 box and shrinks with the icon: 2 at size 16 draws 2 × 16 / 24,
 * about 1.3 pixels. The icon is hidden from screen readers, so the button around it has to carry
 * the name.
 */
function markup(path: string, size: number, width = 2): string {
  return `<svg width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="${width}" stroke-linecap="square" stroke-linejoin="miter" aria-hidden="true"><path d="${path}"/></svg>`;
}

// For buttons that are filled with markup, outside the views.
export const runIconMarkup = (size = 16) => markup(RUN_PATH, size);
/**
 * A smaller default than the run icon's, at which the stroke comes to about 1.2 pixels.
 */
export const copyIconMarkup = (size = 14) => markup(ICONS.copy, size);
/**
 * Has its own path, a little smaller than the table's tick, and a heavier stroke: 2.5 × 14 / 24 is
 * about 1.5 pixels. Changing the table's tick leaves this one as it is.
 */
export const tickIconMarkup = (size = 14) => markup("M5 13l4 4L19 7", size, 2.5);
