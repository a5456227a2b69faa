/** The id of the style element that holds the look on screen. */
export const LOOK_SHEET = "qm-mod-css";
