/*
 * Lists the rows that `findShortcuts` returns in a modal, each with its text beside the keys as
 * `showKeys` words them; the sheet keeps no list of its own.
 */
import { DialogHead, Modal } from "../ui/Modal";
import { findShortcuts, showKeys } from "../ui/shortcuts";

export function ShortcutsSheet({ onClose }: { onClose(): void }) {
  return (
    <Modal label="Keyboard shortcuts" onClose={onClose}>
      <DialogHead title="Keyboard shortcuts" onClose={onClose} />
      <dl className="dialog-body">
        {findShortcuts("").map((row) => (
          <div key={row.id} style={{ display: "flex", justifyContent: "space-between" }}>
            <dt>{row.text}</dt>
            <dd>{showKeys(row)}</dd>
          </div>
        ))}
      </dl>
    </Modal>
  );
}
