/*
 * Lists what is attached to a message and opens one of its pictures to draw on. The list is drawn
 * from the `attachments` it is given, and changes go through `box`: a loaded preview is written to
 * it and the cross detaches from it. A click on a thumbnail hands the attachment to `onView`, and
 * whoever holds it then shows `AttachedPicture`, which saves the drawing back under the same id.
 */
import { useEffect, useRef } from "react";
import { isImagePath } from "../../../shared/mentions";
import { AttachmentViewer } from "../../text/pictures/AttachmentViewer";
import { OutlineIcon } from "../../ui/Icons";
import { qm } from "../../ui/qm";
import { replacePicture } from "./attach";
import type { Attachment, Box } from "./box";

interface AttachmentsProps {
  agentId: string;
  box: Box;
  attachments: readonly Attachment[];
  onView(attachment: Attachment): void;
}

/** Pictures that come back with a message, or after a restart, have lost what they were shown by. */
function usePreviews({ agentId, box, attachments }: AttachmentsProps): void {
  // Ids whose picture is being read. Each preview that arrives changes the attachments and runs
  // the effect again, which would otherwise ask anew for those still on their way.
  const asked = useRef(new Set<string>());
  useEffect(() => {
    for (const { id, name, path, preview } of attachments) {
      if (preview || !isImagePath(path) || asked.current.has(id)) continue;
      asked.current.add(id);
      // An empty answer changes nothing, so the file icon stays. So it does after a failed read,
      // which is dropped silently. Either way the id is released, and the next change of the list
      // tries again.
      const show = (src: string) => src && box.change(id, { name, path, preview: src });
      qm.readImage(agentId, path)
        .then(show, () => {})
        .finally(() => asked.current.delete(id));
    }
  }, [agentId, box, attachments]);
}

/** Files and chips that go out with the message. */
export function Attachments(props: AttachmentsProps) {
  const { agentId, box, attachments, onView } = props;
  // Must stand before the early return, since hooks have to run in the same order at each render.
  usePreviews(props);
  if (!attachments.length) return null;
  return (
    <ul className="wraps attached" aria-label="Attached files">
      {attachments.map((attachment) => {
        // With a `context` the item is a chip: its tooltip is the text it carries, and it gets
        // neither a path to reveal nor a file icon.
        const { id, name, path, preview, context } = attachment;
        const { view } = context ?? {};
        return (
          <li
            className="inline"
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
              <button type="button" className="thumb" aria-label={`Preview ${name}`} onClick={() => onView(attachment)}>
                <img className="covers" src={preview} alt="" />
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
    </ul>
  );
}

interface AttachedPictureProps {
  agentId: string;
  box: Box;
  attachment: Attachment;
  onClose(): void;
}

/** An attached picture, full size and to draw on. */
export function AttachedPicture({ agentId, box, attachment, onClose }: AttachedPictureProps) {
  // A message that still waits for a file doesn't leave with what the person is blacking out.
  useEffect(() => {
    let closed = () => {};
    // The promise's function runs at once, so `closed` is the real resolver before any cleanup can
    // call it. Closing the picture resolves the promise. Without that, the box would go on waiting
    // for it.
    box.awaits(
      new Promise((resolve) => {
        closed = resolve;
      }),
    );
    return () => closed();
  }, [box]);
  // The preview is there because only the thumbnail's button calls `onView`, and that button is
  // drawn only with one.
  return (
    <AttachmentViewer
      src={attachment.preview!}
      name={attachment.name}
      onSave={(png) => replacePicture(agentId, box, attachment.id, png)}
      onClose={onClose}
    />
  );
}
