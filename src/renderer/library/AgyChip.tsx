interface AgyChipProps {
  /** Opens the settings of the message box. */
  onOpen(): void;
}

/** Antigravity is on this computer, but reaches the app only in part. */
export const AgyChip = ({ onOpen }: AgyChipProps) => (
  <button
    type="button"
    className="btn small quiet agy-chip"
    title="agy is not connected. Its agents get the always-on rules and the catalog, but no line for the message they are sent. Click to connect it under Message box."
    onClick={onOpen}
  >
    <i className="dot" />
    agy not connected
  </button>
);
