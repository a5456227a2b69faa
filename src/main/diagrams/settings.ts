import type { MermaidConfig } from "mermaid";

const BG = "#12101a";
const TEXT = "#e4e4ee";
const MUTED = "#a4a2b8";
const LINE = "#2c3350";
const BRASS = "#f2c230";
const CYAN = "#6ad0e0";
const VIOLET = "#b38bff";
const GREEN = "#7fcf7f";
const PINK = "#ff7fb0";

/** Colours that Mermaid gives out by number, to branches and sections. */
const HUES = [BRASS, CYAN, VIOLET, GREEN, "#ff9f6b", PINK, "#8fb4ff", "#d4d46a"];
/** The same hues, dark enough to stand behind words. */
const WELLS = ["#2e2a18", "#16313a", "#2a2140", "#1d3320", "#3a2619", "#3a1f2c", "#1c2a4a", "#33331a"] as const;

const BOX = "#221e33";
const GROUP = "#17142a";
const QUIET = "#1a1726";

const branches = HUES.map((hue, i) => ({ [`git${i}`]: hue, [`gitInv${i}`]: BG, [`gitBranchLabel${i}`]: BG }));
const scale = HUES.map((hue, i) => ({
  [`cScale${i}`]: WELLS[i],
  [`cScaleInv${i}`]: hue,
  [`cScalePeer${i}`]: hue,
  [`cScaleLabel${i}`]: TEXT,
}));

const slices = HUES.map((hue, i) => ({ [`pie${i + 1}`]: hue }));

const themeVariables = {
  background: BG,
  fontSize: "15px",
  primaryColor: BOX,
  mainBkg: BOX,
  primaryBorderColor: BRASS,
  nodeBorder: BRASS,
  lineColor: BRASS,
  primaryTextColor: TEXT,
  nodeTextColor: TEXT,
  textColor: TEXT,
  titleColor: TEXT,
  secondaryColor: GROUP,
  tertiaryColor: BG,
  clusterBkg: GROUP,
  clusterBorder: CYAN,
  edgeLabelBackground: BG,
  noteBkgColor: WELLS[0],
  noteTextColor: TEXT,
  noteBorderColor: BRASS,
  commitLabelColor: TEXT,
  commitLabelBackground: BOX,
  commitLabelFontSize: "13px",
  tagLabelColor: BRASS,
  tagLabelBackground: WELLS[0],
  tagLabelBorder: BRASS,
  tagLabelFontSize: "13px",
  ...Object.assign({}, ...branches, ...scale, ...slices),
  taskBkgColor: WELLS[0],
  taskBorderColor: BRASS,
  taskTextColor: TEXT,
  taskTextLightColor: TEXT,
  taskTextDarkColor: TEXT,
  taskTextOutsideColor: TEXT,
  taskTextClickableColor: CYAN,
  activeTaskBkgColor: WELLS[1],
  activeTaskBorderColor: CYAN,
  doneTaskBkgColor: WELLS[3],
  doneTaskBorderColor: GREEN,
  critBkgColor: WELLS[5],
  critBorderColor: PINK,
  gridColor: LINE,
  sectionBkgColor: GROUP,
  altSectionBkgColor: BG,
  sectionBkgColor2: QUIET,
  todayLineColor: PINK,
  quadrant1Fill: WELLS[3],
  quadrant2Fill: WELLS[0],
  quadrant3Fill: QUIET,
  quadrant4Fill: WELLS[1],
  quadrant1TextFill: TEXT,
  quadrant2TextFill: TEXT,
  quadrant3TextFill: MUTED,
  quadrant4TextFill: TEXT,
  quadrantPointFill: BRASS,
  quadrantPointTextFill: TEXT,
  quadrantXAxisTextFill: MUTED,
  quadrantYAxisTextFill: MUTED,
  quadrantTitleFill: TEXT,
  quadrantInternalBorderStrokeFill: LINE,
  quadrantExternalBorderStrokeFill: BRASS,
  attributeBackgroundColorOdd: GROUP,
  attributeBackgroundColorEven: "#1d1930",
  rowOdd: GROUP,
  rowEven: "#1d1930",
  pieSectionTextColor: BG,
  pieStrokeColor: BG,
  pieOuterStrokeColor: BG,
  pieOpacity: "1",
  actorBkg: BOX,
  actorBorder: BRASS,
  actorTextColor: TEXT,
  actorLineColor: "#6a6888",
  signalColor: TEXT,
  signalTextColor: TEXT,
  labelBoxBkgColor: BOX,
  labelBoxBorderColor: BRASS,
  labelTextColor: TEXT,
  loopTextColor: TEXT,
  activationBkgColor: WELLS[0],
  activationBorderColor: BRASS,
  sequenceNumberColor: BG,
};

/** How Mermaid draws. What `secure` names, no diagram sets for itself. */
export const MERMAID_CONFIG: MermaidConfig = {
  startOnLoad: false,
  suppressErrorRendering: true,
  securityLevel: "strict",
  maxTextSize: 50_000,
  secure: [
    ...["secure", "securityLevel", "startOnLoad", "suppressErrorRendering", "maxTextSize", "maxEdges"],
    ...["theme", "themeVariables", "themeCSS", "look", "darkMode", "fontFamily", "altFontFamily", "htmlLabels"],
  ],
  theme: "base",
  themeVariables,
  // The rings at the ends of an entity's lines are white whatever the theme, and lines show through the words on them.
  themeCSS: `.zeroOrOne circle, .zeroOrMore circle { fill: ${BG} } .edgeLabel rect { opacity: 1 }`,
  look: "handDrawn",
  fontFamily: "system-ui, -apple-system, 'Segoe UI', sans-serif",
  htmlLabels: false,
  flowchart: { htmlLabels: false },
  // Else it is as wide as a window, and its words are too small in a chat. The names of its sections need more room then.
  gantt: { useWidth: 860, fontSize: 14, sectionFontSize: 14, barHeight: 24, leftPadding: 110 },
  gitGraph: { showCommitLabel: true, rotateCommitLabel: true },
};
