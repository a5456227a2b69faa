/*
 * Shows a picture in the `Lightbox` until drawing begins, by the button or the E key, and then
 * puts the `ImageEditor` in its place with the same props. There is no way back to the first view
 * from here: both end with `onClose`.
 */
import { useEffect, useState } from "react";
import { SmallMainButton } from "../../ui/Controls";
import { OutlineIcon } from "../../ui/Icons";
import { typingIn } from "../../ui/shortcuts";
import { listen } from "../../ui/together";
import { ImageEditor, type ImageEditorProps } from "./ImageEditor";
import { Lightbox } from "./Lightbox";

/** A picture that waits in a message: full size, and then to draw on. */
export function AttachmentViewer(props: ImageEditorProps) {
  const [drawing, setDrawing] = useState(false);
  useEffect(() => {
    // Once the editor stands there, E is no longer listened for.
    if (drawing) return;
    const onKey = (event: KeyboardEvent) => {
      // Shift or Caps Lock makes no difference, but combinations such as Ctrl+E are left to
      // others.
      if (event.key.toLowerCase() !== "e" || event.metaKey || event.ctrlKey || event.altKey) return;
      if (typingIn(document.activeElement)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      setDrawing(true);
    };
    return listen(window, "keydown", onKey, true);
  }, [drawing]);

  if (drawing) return <ImageEditor {...props} />;
  return (
    <Lightbox src={props.src} onClose={props.onClose}>
      <SmallMainButton title="Draw on it with the pen, arrow and text tools (E)" onClick={() => setDrawing(true)}>
        <OutlineIcon name="pen" size={14} />
        Draw
      </SmallMainButton>
    </Lightbox>
  );
}
