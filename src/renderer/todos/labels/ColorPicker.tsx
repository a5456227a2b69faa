/*
 * A swatch button that opens a popup with preset colours and a field for any other. Both ways end
 * in pick, which closes the popup and hands the colour to the caller; the swatch changes only when
 * the new colour comes back as a prop.
 */
import { type CSSProperties, useEffect, useState } from "react";
import { isLabelColor, LABEL_PRESETS } from "../../../shared/todos/labels";
import { moveFocus } from "../../ui/arrowKeys";
import { Field, SmallButton } from "../../ui/Controls";
import { withKeyboard } from "../../ui/keyboard";
import { Popup } from "../../ui/Popup";

interface ColorPickerProps {
  /** The label's. */
  name: string;
  color: string;
  onPick(color: string): void;
}

/**
 * The stylesheet reads the colour from a custom property. React's style type doesn't know such
 * names, hence the cast.
 */
const look = (color: string) => ({ "--label": color }) as CSSProperties;

export function ColorPicker({ name, color, onPick }: ColorPickerProps) {
  const [open, setOpen] = useState(false);
  // The field's text, valid or not. It lives outside the popup, so closing without setting keeps
  // what was typed.
  const [typed, setTyped] = useState(color);
  // A colour changed from outside, or by a pick, replaces the text in the field.
  useEffect(() => setTyped(color), [color]);
  const close = () => setOpen(false);

  // While the text is no colour, the button is disabled and the sample beside the field shows the
  // current colour.
  const isValid = isLabelColor(typed);
  const pick = (picked: string) => {
    close();
    onPick(picked);
  };
  // Enter comes here too, past the disabled button, so validity is asked again. A valid "#FFAA00"
  // is handed on as "#ffaa00"; presets are compared with the colour letter by letter, so case
  // matters.
  const pickTyped = () => isValid && pick(typed.toLowerCase());
  return (
    <span className="pop-anchor">
      <button
        type="button"
        className="swatch-btn"
        style={look(color)}
        aria-label={`Colour of ${name}`}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popup label={`Colours for ${name}`} className="colors" onClose={close}>
          <div
            ref={withKeyboard}
            className="presets"
            role="radiogroup"
            aria-label="Preset colours"
            onKeyDown={(event) => moveFocus(event, "button")}
          >
            {LABEL_PRESETS.map((preset) => (
              <button
                key={preset}
                type="button"
                role="radio"
                className="swatch-btn"
                style={look(preset)}
                aria-label={preset}
                aria-checked={preset === color}
                onClick={() => pick(preset)}
              />
            ))}
          </div>
          <div className="across line">
            <i className="swatch-btn" style={look(isValid ? typed : color)} />
            <Field
              className="one-line"
              aria-label="Colour as #rrggbb"
              spellCheck={false}
              value={typed}
              onChange={(text) => setTyped(text.trim())}
              onKeyDown={(event) => event.key === "Enter" && pickTyped()}
            />
            <SmallButton disabled={!isValid} onClick={pickTyped}>
              Set
            </SmallButton>
          </div>
        </Popup>
      )}
    </span>
  );
}
