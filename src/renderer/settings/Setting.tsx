/*
 * Lays out a named switch with its explanation and optional further content. It holds no state:
 * the caller passes `on` and hears of a flip through `onChange`.
 */
import type { ReactNode } from "react";
import { Switch } from "../ui/Controls";
import "./settings.css";

interface SettingProps {
  name: string;
  about: string;
  on: boolean;
  onChange(on: boolean): void;
  disabled?: boolean;
  /**
   * Shown whether the switch is on or off; without it, its wrapper is left out too.
   */
  children?: ReactNode;
}

/** One thing that is on or off, with what belongs to it. */
export const Setting = ({ name, about, on, onChange, disabled, children }: SettingProps) => (
  <section className="setting">
    <div className="name">
      <div className="grow">
        <h4>{name}</h4>
        <small>{about}</small>
      </div>
      <Switch label={name} on={on} disabled={disabled} onChange={onChange} />
    </div>
    {children && <div className="more">{children}</div>}
  </section>
);
