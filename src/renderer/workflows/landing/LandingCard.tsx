import type { ReactNode } from "react";
import { CardKey } from "../../prompts/CardKey";
import { useCardKeys } from "../../prompts/useCardKeys";
import { useReadFirst } from "../../prompts/useReadFirst";
import "./landing.css";

interface LandingCardProps {
  label: string;
  tag: string;
  tone?: "ask" | "bad" | "ok" | "work";
  title: string;
  /** Changes with what the card asks: its answers wait until that is read. */
  shown: string;
  /** One line that only tells. */
  quiet?: boolean;
  busy?: boolean;
  answers?: ReactNode;
  children?: ReactNode;
}

/** The frame of what an agent's branch still needs, at the end of its conversation. */
export function LandingCard({ label, tag, tone, title, shown, quiet, busy, answers, children }: LandingCardProps) {
  const cardKeys = useCardKeys(shown, false);
  const asks = tone === "ask";
  const guard = useReadFirst(shown, asks ? cardKeys.ref : undefined);
  return (
    <section
      className={`landing-card ${quiet ? "quiet" : ""} ${asks ? "asks" : ""}`}
      role={quiet ? "note" : "region"}
      aria-label={label}
      aria-busy={busy}
      {...(asks && cardKeys)}
      {...guard}
    >
      <header>
        <span className={`pill as-words ${tone ?? ""}`}>{tag}</span>
        <strong className="grow">{title}</strong>
        {asks && <CardKey />}
      </header>
      {children}
      {answers && <div className="answers">{answers}</div>}
    </section>
  );
}
