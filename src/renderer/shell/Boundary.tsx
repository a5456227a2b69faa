/*
 * Holds the two pages that can stand in for the whole window: one after an error while drawing,
 * one for a page without a connection. After an error the children are no longer drawn and nothing
 * clears it again, so the way on is the reload button, which falls back to the browser's own
 * reload if the app's fails.
 */
import { Component, type ErrorInfo, type ReactNode } from "react";
import { MainButton } from "../ui/Controls";
import { qm } from "../ui/qm";
import "./notices.css";

/** A view that fails while drawing takes the window's place by a page that says so; the agents don't notice. */
export class Boundary extends Component<{ children: ReactNode }, { error?: Error }> {
  override state: { error?: Error } = {};

  /**
   * React calls this while drawing, so it may do nothing but return the new state; the logging
   * waits for componentDidCatch.
   */
  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  override componentDidCatch(error: Error, info: ErrorInfo) {
    console.error("The interface hit an error:", error, info.componentStack);
  }

  override render() {
    const { error } = this.state;
    // Without an error the children pass through unchanged, with no element around them.
    if (!error) return this.props.children;
    return (
      <main className="stack notice" role="alert">
        <h1>Something went wrong in the window</h1>
        <p>Your agents are still running. Reload the window to carry on.</p>
        <pre className="printed">{error.message}</pre>
        <MainButton onClick={() => qm.reloadWindow().catch(() => window.location.reload())}>Reload</MainButton>
      </main>
    );
  }
}

/** The page in an ordinary browser, without a connection. */
export function Outside() {
  return (
    <main className="stack notice">
      <h1>Quillmoor runs in its own window</h1>
      <p>
        This page was opened outside the app, so there is no connection to the agents. Use the Quillmoor window, which{" "}
        <code>npm start</code> opens. If you already do, restart the app: a window that was open before an update can
        lack the connection.
      </p>
    </main>
  );
}
