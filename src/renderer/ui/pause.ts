/** Between two parts of long work: the window takes keys and draws. */
export const pause = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));
