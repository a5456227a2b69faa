import { grouped } from "../../shared/amounts";
import { trackingCost } from "../../shared/todos/tracking";

/**
 * The baseline that is subtracted. Its workloads are matched to those of `full` by position, so
 * both must list the same ones in the same order; a shorter list here would throw while rendering.
 */
const deferred = trackingCost("deferred");
const full = trackingCost("full");

/** What fully tracked todos add to an agent's context. */
export const TrackingCost = ({ full: isFull }: { full: boolean }) => (
  <>
    <table className="data" aria-label="What fully tracked todos add, on these assumptions">
      <caption className="note">
        {isFull ? (
          <>
            A message that is new work, a correction or a bug fix becomes a task, so each adds about{" "}
            <strong>{full.perRequest} tokens</strong> (the call that finishes it), plus{" "}
            <strong>{full.opening - deferred.opening}</strong> more in the opening text once per session.
          </>
        ) : (
          <>
            Off: the opening text carries about <strong>{deferred.opening} tokens</strong> once per session and nothing
            is added to messages. Switching on adds about <strong>{full.perRequest}</strong> per task. On these
            assumptions:
          </>
        )}
      </caption>
      <tbody>
        {full.workloads.map(({ label, requests, tokens }, at) => (
          <tr key={label}>
            <th scope="row">{label}</th>
            <td>{requests} requests</td>
            <td className="num">+≈ {grouped(tokens - deferred.workloads[at]!.tokens)} tokens</td>
          </tr>
        ))}
      </tbody>
    </table>
    <p className="note">
      Estimates: the real figure depends on caching and on how you work. Either way you can add tasks by hand, agents
      add one when you ask in plain words, a message that looks like work already finished gets one extra line (about 60
      tokens) pointing at it, and a small model (Haiku) reads each message that may be work, to decide whether it is a
      task and which one it belongs to, and names and sorts each finished request, on calls of its own that are never
      added to the agent's context.
    </p>
  </>
);
