const ENTRY = String.raw`[\w.-]+ \([^)]*\)`;
const REMINDER = new RegExp(`^Reminder: ${ENTRY}(?:; ${ENTRY})*\\.`);

/** The text is the library's rulebook, which goes along with a prompt: when each of its items applies. */
export const isRulebook = (text: string): boolean =>
  REMINDER.test(text) || text.startsWith("Library items and when each applies");
