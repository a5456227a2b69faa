/**
 * Leads from no folder to the first agents, and `folder` alone decides which steps are open. While
 * it is null or empty, choosing a folder is the primary button, hiring is disabled and the crew
 * link is absent. Once it is set, the first button offers a change and both ways of hiring can be
 * used.
 */
interface WelcomeProps {
  folder: string | null;
  /** Choose a folder. */
  onPick(): void;
  onHire(): void;
  /** Hire the starter crew. */
  onCrew(): void;
}

/** The panel of a project without agents. */
export function Welcome({ folder, onPick, onHire, onCrew }: WelcomeProps) {
  return (
    <section aria-label="Get started" style={{ display: "grid", gap: 12, padding: 24, justifyItems: "start" }}>
      <button type="button" className={`btn ${folder ? "" : "primary"}`} onClick={onPick}>
        {folder ? "Change" : "Open folder…"}
      </button>
      <button type="button" className="btn primary" disabled={!folder} onClick={onHire}>
        + Agent
      </button>
      {folder && (
        <button type="button" className="btn link" onClick={onCrew}>
          Or hire a starter crew: Explorer, Test writer, Reviewer
        </button>
      )}
    </section>
  );
}
