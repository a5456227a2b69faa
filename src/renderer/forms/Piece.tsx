/*
 * Turns one component of a form into elements, chosen by its component name. Piece doesn't draw
 * its children itself: it hands their ids to draw, which the caller supplies. Values are resolved
 * from data on each render, and changes go out through set together with the component's binding,
 * so no answer is kept here. A field whose value is written out instead of bound can be seen but
 * not changed.
 */
import { type CSSProperties, createElement, Fragment, type ReactNode, useId } from "react";
import { isRecord } from "../../shared/clean";
import { showUnseen } from "../../shared/unseen";
import { Check, Field, Labelled } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { textOf } from "./answer";
import { type A2uiComponent, childrenOf, type Data, isBound, numberOr, resolve, sliderValue } from "./surface";

interface PieceProps {
  component: A2uiComponent;
  data: Data;
  draw(id: string): ReactNode;
  /** Changes the data where the value is bound; one that is written out stays. */
  set(binding: unknown, value: unknown): void;
  press(id: string): void;
  /** The pressed button. */
  sent?: string;
}

const JUSTIFY: Readonly<Record<string, string>> = {
  start: "flex-start",
  end: "flex-end",
  center: "center",
  spaceBetween: "space-between",
  spaceAround: "space-around",
  spaceEvenly: "space-evenly",
  stretch: "stretch",
};
const ALIGN: Readonly<Record<string, string>> = {
  start: "flex-start",
  end: "flex-end",
  center: "center",
  stretch: "stretch",
};

/**
 * The word comes from the form's text. Checking for an own property keeps a word like
 * "constructor" from finding what each object inherits.
 */
const wordIn = (words: Readonly<Record<string, string>>, word: unknown) =>
  typeof word === "string" && Object.hasOwn(words, word) ? words[word] : undefined;

/** What the person answers reads as what it is. */
const words = (given: unknown, data: Data) => showUnseen(textOf(resolve(given, data)));

const INPUT: Readonly<Record<string, string>> = { obscured: "password", number: "number" };

function Choices({ component, data, set }: PieceProps) {
  // Radio buttons with one name form a group, so each picker needs a name of its own.
  const name = useId();
  const { value, variant } = component;
  const several = variant === "multipleSelection";
  const now = resolve(value, data);
  // Chosen values and options are compared as text, so a 1 in the data matches the option "1".
  // Anything but a list counts as nothing chosen.
  const chosen = Array.isArray(now) ? now.map(textOf) : [];
  const options = (Array.isArray(component.options) ? component.options : []).filter(isRecord);
  return (
    <fieldset className="form-choices">
      <legend>{words(component.label, data)}</legend>
      {options.map((option, i) => {
        const own = textOf(option.value);
        // The value stays a list even for a single choice. With a and b chosen, ticking c gives
        // [a, b, c] and unticking a gives [b]. Taking the option out before adding it keeps it
        // from standing there twice.
        const change = (on: boolean) =>
          set(value, several ? [...chosen.filter((each) => each !== own), ...(on ? [own] : [])] : [own]);
        return (
          <Check
            // biome-ignore lint/suspicious/noArrayIndexKey: the agent may give two options one value
            key={i}
            type={several ? "checkbox" : "radio"}
            name={name}
            label={words(option.label, data)}
            checked={chosen.includes(own)}
            disabled={!isBound(value)}
            onChange={change}
          />
        );
      })}
    </fieldset>
  );
}

function Slider({ component, data, set }: PieceProps) {
  const { value, label } = component;
  // A missing min counts as 0 and a missing max as 100. The style's share is how far along the
  // value lies: from 20 to 60, a value of 30 gives 100 * 10 / 40 = 25%. Where both ends are equal,
  // dividing by 1 avoids a division by zero.
  const min = numberOr(component.min, 0);
  const max = numberOr(component.max, 100);
  const now = sliderValue(component, data);
  return (
    <label className="labelled">
      <span className="name">
        {words(label, data)} <b>{now}</b>
      </span>
      <input
        type="range"
        style={{ "--share": `${(100 * (now - min)) / (max - min || 1)}%` } as CSSProperties}
        min={min}
        max={max}
        // Whole numbers would leave a share nothing between none and all.
        step={max - min > 1 ? 1 : 0.01}
        value={now}
        disabled={!isBound(value)}
        onChange={(event) => set(value, event.target.valueAsNumber)}
      />
    </label>
  );
}

/** One component of a form. */
export function Piece(props: PieceProps) {
  const { component, data, draw, set, press, sent } = props;
  const { id, value } = component;
  // A missing variant becomes "", which matches none of the cases below.
  const variant = String(component.variant ?? "");
  const children = childrenOf(component).map((child, i) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a child may stand there twice
    <Fragment key={i}>{draw(child)}</Fragment>
  ));
  switch (component.component) {
    case "Text": {
      // The variant becomes a tag name only if it is h1 to h6. Everything else, "caption" too, is
      // a paragraph, so a form can't name other elements.
      const level = /^h([1-6])$/.test(variant) ? variant : "p";
      return createElement(
        level,
        { className: variant === "caption" ? "note" : undefined },
        words(component.text, data),
      );
    }
    case "Row":
    case "Column": {
      // Unknown words give undefined, which leaves that style unset. "stretch" also sets a class
      // on the row or column.
      const justifyContent = wordIn(JUSTIFY, component.justify);
      const style = { justifyContent, alignItems: wordIn(ALIGN, component.align) };
      const way = component.component === "Row" ? "form-row" : "form-column";
      return (
        <div className={`${way} ${justifyContent === "stretch" ? "stretched" : ""}`} style={style}>
          {children}
        </div>
      );
    }
    case "Card":
      return <div className="form-card">{children}</div>;
    case "Divider":
      return <hr />;
    // Once a button was pressed, sent is set for the whole form: that button gets the tick, and
    // all are marked as disabled. The mark alone doesn't hold back clicks; these still go to
    // press. A button without children shows its id.
    case "Button":
      return (
        <button
          type="button"
          className={`btn ${variant === "primary" ? "primary" : ""}`}
          aria-pressed={sent === undefined ? undefined : sent === id}
          aria-disabled={sent !== undefined}
          onClick={() => press(id)}
        >
          {sent === id && <OutlineIcon name="tick" size={12} />}
          {children.length ? children : id}
        </button>
      );
    // A bound value goes into the field unchanged, because what stands there is written back with
    // the next key. Only a value that is written out, and so read-only, passes through words.
    case "TextField":
      return (
        <Labelled label={words(component.label, data)}>
          <Field
            type={INPUT[variant] ?? "text"}
            autoComplete={variant === "obscured" ? "new-password" : "off"}
            value={isBound(value) ? textOf(resolve(value, data)) : words(value, data)}
            readOnly={!isBound(value)}
            onChange={(text) => set(value, text)}
          />
        </Labelled>
      );
    // Only a real true is a tick; the text "true" is not.
    case "CheckBox":
      return (
        <Check
          label={words(component.label, data)}
          checked={resolve(value, data) === true}
          disabled={!isBound(value)}
          onChange={(on) => set(value, on)}
        />
      );
    case "ChoicePicker":
      return <Choices {...props} />;
    case "Slider":
      return <Slider {...props} />;
    // Fails to compile as soon as a new kind of component is added to the type without a case
    // here.
    default:
      return component.component satisfies never;
  }
}
