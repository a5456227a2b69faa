/** Ends what was begun together, each by what it gave for that. */
export const together =
  (...ends: (() => void)[]): (() => void) =>
  () => {
    for (const end of ends) end();
  };
