import type { SelectionTarget } from "./TerminalView";

interface TerminalDrawerProps {
  folder: string | null;
  folderName: string;
  open: boolean;
  height: number;
  onHeight(height: number): void;
  /** It stands beside the chat instead of under the office. */
  side: boolean;
  sideW: number;
  onSideW(width: number): void;
  onHide(): void;
  onShow(): void;
  onCount(count: number): void;
  ask?: SelectionTarget;
}

/** The width beside the chat: a remembered one within bounds, else a good part of the window. */
export function sideWidth(saved: number | undefined, windowWidth: number): number {
  const clamp = (width: number) => Math.round(Math.max(320, Math.min(0.7 * windowWidth, width)));
  return saved === undefined ? Math.round(Math.max(360, 0.4 * windowWidth)) : clamp(saved);
}

export function TerminalDrawer({ open, height, side, sideW, onHide }: TerminalDrawerProps) {
  return (
    <section id="terminal-drawer" hidden={!open} aria-label="Terminals" style={side ? { width: sideW } : { height }}>
      <button type="button" className="btn quiet" onClick={onHide}>
        Hide
      </button>
    </section>
  );
}
