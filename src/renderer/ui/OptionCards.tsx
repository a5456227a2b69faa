import type { ReactNode } from "react";
import "./option-cards.css";

interface OptionCard {
  value: string;
  label: ReactNode;
  hint?: string;
  risky?: boolean;
  /** It can't be chosen; the hint says why. */
  off?: boolean;
}

interface OptionCardsProps {
  legend: string;
  /** Small words after the name. */
  about?: string;
  name: string;
  value: string;
  cards: readonly OptionCard[];
  onChange(value: string): void;
  /** What can't be chosen now, with its own way out. */
  children?: ReactNode;
}

/** One of several choices that each need a line of explanation; arrow keys choose. */
export function OptionCards({ legend, about, name, value, cards, onChange, children }: OptionCardsProps) {
  return (
    <fieldset className="option-cards">
      <legend>
        {legend} {about && <span className="note">{about}</span>}
      </legend>
      <div>
        {cards.map((card) => (
          <label
            key={card.value}
            className={`option-card ${card.risky ? "risky" : ""} ${card.off ? "off" : ""}`}
            title={card.off ? card.hint : undefined}
          >
            <input
              type="radio"
              name={name}
              disabled={card.off}
              checked={card.value === value}
              onChange={() => onChange(card.value)}
            />
            <strong>{card.label}</strong>
            {card.hint && <span>{card.hint}</span>}
          </label>
        ))}
        {children}
      </div>
    </fieldset>
  );
}
