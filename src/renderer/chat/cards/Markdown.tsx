export interface MarkdownProps {
  text: string;
  /** Whose files its links open; none where there is no agent. */
  agentId?: string;
}

export function Markdown({ text }: MarkdownProps) {
  return (
    <div className="md" style={{ whiteSpace: "pre-wrap" }}>
      {text}
    </div>
  );
}
