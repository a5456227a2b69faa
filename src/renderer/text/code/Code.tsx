import { useEffect, useRef } from "react";
import { Copy } from "../../ui/Copy";
import { whenNear } from "../near";
import { colourCode } from "./colour";
import "./code.css";

export interface CodeProps {
  text: string;
  /** A file extension or language name; empty for plain text. */
  language?: string;
  className?: string;
  /** Stands before the code and is no part of it. */
  prompt?: string;
}

/** A read-only block of code. */
export function Code({ text, language = "", className = "", prompt }: CodeProps) {
  const code = useRef<HTMLElement>(null);
  useEffect(() => {
    const element = code.current!;
    return whenNear(element, () => {
      colourCode(element, text, language).catch(() => {});
    });
  }, [text, language]);
  return (
    <div className={`code-block ${className}`}>
      <pre>
        {prompt && <span aria-hidden="true">{prompt}</span>}
        {/* Colours replace its content, so each text gets an element of its own. */}
        <code ref={code} key={`${language}\n${text}`}>
          {text}
        </code>
      </pre>
      <Copy text={text} />
    </div>
  );
}
