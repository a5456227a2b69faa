// The library's items that come with the app.

export const GUIDE_ID = "quillmoor-guide";
export const BROWSER_ID = "preview-browser";
export const VISUALS_ID = "chat-visuals";
export const FORMS_ID = "chat-forms";

/** Nobody else's item gets one of these names: the next start would write over it. */
export const APP_IDS: ReadonlySet<string> = new Set([GUIDE_ID, BROWSER_ID, VISUALS_ID, FORMS_ID]);
