import { brandOf, DEFAULT_PROVIDER } from "../../shared/providers";

/** The colour of an agent program. */
export const Swatch = ({ program, label }: { program: string; label: string }) => (
  <span className={`swatch ${program}`} role="img" aria-label={label} title={label} />
);

/** Names the program that an agent runs on, in its colour. */
export const ProviderTag = ({ id = DEFAULT_PROVIDER, label = brandOf(id) }: { id?: string; label?: string }) => (
  <span className={`tag program ${id}`} title={`Runs on ${label}`}>
    {label}
  </span>
);
