/** The colour of an agent program. */
export const Swatch = ({ program, label }: { program: string; label: string }) => (
  <span className={`swatch ${program}`} role="img" aria-label={label} title={label} />
);
