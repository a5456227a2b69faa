import type { ReactNode } from "react";
import { Switch } from "./Controls";
import "./setting.css";

interface LineProps {
  name: string;
  about: ReactNode;
  /** Stands at the line's end. */
  control?: ReactNode;
  children?: ReactNode;
}

/** One thing that can be set, with what belongs to it. */
export const SettingLine = ({ name, about, control, children }: LineProps) => (
  <section className="setting">
    <div className="name">
      <div className="grow">
        <h4>{name}</h4>
        <small>{about}</small>
      </div>
      {control}
    </div>
    {children && <div className="more">{children}</div>}
  </section>
);

export interface SettingProps extends Omit<LineProps, "control"> {
  on: boolean;
  onChange(on: boolean): void;
  disabled?: boolean;
}

/** One thing that is on or off. */
export const Setting = ({ on, onChange, disabled, ...line }: SettingProps) => (
  <SettingLine {...line} control={<Switch label={line.name} on={on} disabled={disabled} onChange={onChange} />} />
);
