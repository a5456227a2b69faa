export interface CodeProps {
  text: string;
  /** A file extension or language name; empty for plain text. */
  language?: string;
  className?: string;
}

/** A read-only block of code. */
export function Code({ text, className = "" }: CodeProps) {
  return <pre className={`code ${className}`}>{text}</pre>;
}
