/*
 * Draws a run's track as a row of stations, with the agent's figure above the one where the run
 * stands and a bubble for what saidOf makes of the track and its landing. It takes no callbacks,
 * so all acting on a step is left to others.
 */
import type { LandingPill, Track } from "../../state/runs/track";
import { Figure, isBehind, StationMark, saidOf } from "./RunTrack";

interface RunRailProps {
  track: Track;
  agentId: string;
  agentName: string;
  landing?: LandingPill;
}

/** The track as a larger rail, whose figure says what there is to say. It only tells. */
export function RunRail({ track, agentId, agentName, landing }: RunRailProps) {
  const { title, workflow, round, stations } = track;
  // If there is nothing to say, the figure stands without a bubble.
  const said = saidOf(track, landing);
  // A station is lit by the one before it, not by itself. The first has none before it, so
  // isBehind gets undefined there and has to cope with that.
  return (
    <section className="run-rail" aria-label={`${title}: where ${agentName} is`}>
      <header>
        <strong>{title}</strong>
        <small>{workflow}</small>
        {round > 1 && <small>round {round}</small>}
      </header>
      <ol className="stations">
        {stations.map((station, at) => (
          <li key={station.id} className={isBehind(stations[at - 1]) ? "lit" : undefined}>
            {at === track.at && (
              <span className="across stands">
                <Figure agentId={agentId} scale={3} />
                {said && (
                  <span className="bubble" role="status">
                    {said}
                  </span>
                )}
              </span>
            )}
            <StationMark station={station} size={14} asks={!!track.waiting} />
          </li>
        ))}
      </ol>
    </section>
  );
}
