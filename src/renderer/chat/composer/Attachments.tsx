import { useState } from "react";
import { OutlineIcon } from "../../ui/Icons";
import { Lightbox } from "../cards";
import type { Attachment, Box } from "./box";

interface AttachmentsProps {
  agentId: string;
  box: Box;
  attachments: readonly Attachment[];
}

/** Files and chips that go out with the message. */
export function Attachments({ agentId, box, attachments }: AttachmentsProps) {
  const [zoomed, setZoomed] = useState("");
  if (!attachments.length) return null;
  return (
    <ul className="attached" aria-label="Attached files">
      {attachments.map(({ id, name, path, preview, context }) => {
        const { view } = context ?? {};
        return (
          <li
            key={id}
            title={context ? context.text : path}
            data-reveal={context ? undefined : path}
            data-reveal-agent={context ? undefined : agentId}
          >
            {context && <span className="tag">{context.source ?? "Preview"}</span>}
            {view && (
              <span className="tag" title={`Seen at ${view.label} ${view.w}×${view.h}`}>
                {view.label}
              </span>
            )}
            {preview ? (
              <button type="button" className="thumb" aria-label={`Preview ${name}`} onClick={() => setZoomed(preview)}>
                <img src={preview} alt="" />
              </button>
            ) : (
              !context && <OutlineIcon name="file" size={14} />
            )}
            <span className="cut">{context?.label ?? name}</span>
            <button
              type="button"
              className="take-off"
              aria-label={`Remove ${name}`}
              title="Take this off the message"
              onClick={() => box.detach(id)}
            >
              <OutlineIcon name="cross" size={10} />
            </button>
          </li>
        );
      })}
      {zoomed && <Lightbox src={zoomed} onClose={() => setZoomed("")} />}
    </ul>
  );
}
