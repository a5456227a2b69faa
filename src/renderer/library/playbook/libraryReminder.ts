/** The line that agents are reminded with, and when that is. */
export const describeReminder = (reminder: string): string =>
  reminder &&
  `${reminder} Sent with the first message, every sixth one after, after a compaction and after a long pause.`;
