import { brandOf, DEFAULT_PROVIDER } from "../../shared/providers";

/** By its id, among the colours in tokens.css. */
export const programColor = (id: string): string => `var(--${id}, var(--${DEFAULT_PROVIDER}))`;

/** The colour of an agent program. */
export const Swatch = ({ program, label }: { program: string; label: string }) => (
  <span className="swatch" style={{ background: programColor(program) }} role="img" aria-label={label} title={label} />
);

/** Names the program that an agent runs on, in its colour. */
export const ProviderTag = ({ id = DEFAULT_PROVIDER, label = brandOf(id) }: { id?: string; label?: string }) => (
  <span className="tag program" style={{ color: programColor(id) }} title={`Runs on ${label}`}>
    {label}
  </span>
);
