/** The colour of an agent program. */
export const Swatch = ({ program, label }: { program: string; label: string }) => (
  <span className={`swatch ${program}`} role="img" aria-label={label} title={label} />
);

const BRANDS: Record<string, string> = { claude: "Claude", agy: "agy" };

/** Names the program that an agent runs on, in its colour. */
export const ProviderTag = ({ id = "claude", label = BRANDS[id] ?? id }: { id?: string; label?: string }) => (
  <span className={`tag program ${id}`} title={`Runs on ${label}`}>
    {label}
  </span>
);
