import DOMPurify from "dompurify";
import { marked } from "marked";
import { type MouseEvent, useMemo } from "react";
import { followLink } from "../../ui/links";
import "./markdown.css";

/** An agent's Markdown as sanitized HTML. */
export function Markdown({ text, agentId = "" }: { text: string; agentId?: string }) {
  const html = useMemo(() => DOMPurify.sanitize(marked.parse(text, { async: false })), [text]);
  const onClick = (event: MouseEvent) => {
    const link = (event.target as Element).closest("a");
    if (!link) return;
    event.preventDefault();
    followLink(link.href, event, agentId);
  };
  // biome-ignore lint/security/noDangerouslySetInnerHtml: it has been sanitized
  // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard clicks links too
  return <div className="markdown" onClick={onClick} dangerouslySetInnerHTML={{ __html: html }} />;
}
