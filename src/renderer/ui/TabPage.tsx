import type { ReactNode } from "react";
import { groupByDay } from "./days";
import "./tab-page.css";

interface TabPageProps {
  title: string;
  /** One line on what it shows. */
  about: string;
  /** What narrows it, in elements of its own; a row of the class "filters". */
  children: ReactNode;
}

/** A tab of the side panel that is read from top to bottom. */
export const TabPage = ({ title, about, children }: TabPageProps) => (
  <section className="stack tab-page fade-below" aria-label={title}>
    <header>
      <h3>{title}</h3>
      <small>{about}</small>
    </header>
    {children}
  </section>
);

interface DaysProps<T> {
  items: readonly T[];
  timeOf(item: T): number;
  /** Draws one of them, with a key. */
  children(item: T): ReactNode;
}

/** Things under the days they are from. */
export const Days = <T,>({ items, timeOf, children }: DaysProps<T>) =>
  groupByDay(items, timeOf).map(({ label, items }, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a day may come twice
    <section key={i} aria-label={label}>
      <h4 className="list-group">{label}</h4>
      {items.map(children)}
    </section>
  ));
