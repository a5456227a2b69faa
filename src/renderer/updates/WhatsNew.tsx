/*
 * Shows the release notes of one version in a dialog, with the version in its title, the date
 * beside it if there is one, and the body drawn as Markdown.
 */
import type { ReleaseNotes } from "../../shared/providers";
import { Markdown } from "../text/markdown/Markdown";
import { DialogHead, Modal } from "../ui/Modal";
import "./updates.css";

export const WhatsNew = ({ notes, onClose }: { notes: ReleaseNotes; onClose(): void }) => (
  <Modal label="What's new" className="whats-new" onClose={onClose}>
    <DialogHead title={`What's new in ${notes.version}`} onClose={onClose}>
      {notes.date && <span className="faint">{notes.date}</span>}
    </DialogHead>
    <div className="notes-body">
      <Markdown text={notes.body} />
    </div>
  </Modal>
);
