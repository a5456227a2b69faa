/*
 * Fetches a storage report and shows it as totals, advice and one table per area. useStorage loads
 * the report on mount and again at each notice from onStorage, and starts a measurement itself
 * when none was ever taken. Storage joins the places of the areas into one list, from which come
 * the totals, the orphans and the largest size. That size goes down through Area to Place, so bars
 * can be compared across tables. The room stays blank until a first report arrives, and a report
 * without places shows a waiting text.
 */
import { useEffect, useState } from "react";
import { sizeText } from "../../shared/amounts";
import { ago } from "../../shared/times";
import type { ShownStorage, StorageArea, StoragePlace } from "../../shared/usage/storage";
import { counted } from "../../shared/words";
import { SmallButton, Spinner } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import { oneAtATime } from "../ui/oneAtATime";
import { qm } from "../ui/qm";
import { Empty } from "../ui/Room";
import { run } from "../ui/toasts";
import { Figure } from "./Figure";

/**
 * Stays undefined until a first answer succeeds. A later one that fails leaves the former report
 * standing.
 */
function useStorage(): ShownStorage | undefined {
  const [report, setReport] = useState<ShownStorage>();
  useEffect(() => {
    // Set at unmount and looked at after the await, so a late answer neither sets state nor starts
    // a measurement.
    let gone = false;
    // Lives as long as the mounted effect, so one visit starts at most one measurement by itself.
    let asked = false;
    const load = oneAtATime(async () => {
      const answer = await qm.storageReport().catch(() => undefined);
      if (!answer || gone) return;
      setReport(answer);
      // Nobody has ever looked. One look that failed is enough.
      if (answer.at !== null || answer.measuring || asked) return;
      // Set before the call, so a measurement that fails isn't asked for again at the next notice.
      asked = true;
      await qm.measureStorage().catch(() => {});
    });
    void load();
    // A notice just prompts a new load; the report comes from storageReport.
    const stop = qm.onStorage(() => void load());
    return () => {
      gone = true;
      stop();
    };
  }, []);
  return report;
}

const sum = (places: readonly StoragePlace[], of: (place: StoragePlace) => number) =>
  places.reduce((all, place) => all + of(place), 0);
/**
 * The same hue marks the second part of a bar and the head of its column, so both must take it
 * from here.
 */
const REBUILT = "var(--data-4)";
/**
 * Serves as a measure for sum and as a test for some(), where 0 bytes count as no.
 */
const regenOf = ({ regen }: StoragePlace) => regen;

/** Each agent's subagents stand under it, one step further in. */
function depthOf(place: StoragePlace, places: readonly StoragePlace[]): number {
  // False for other kinds and undefined for a parent that isn't in the list: both put the place at
  // depth 0. A sub under a sub under an agent gets 2, thus 32 pixels of padding. The chain of `of`
  // must not lead back to itself, or the recursion wouldn't end.
  const parent = place.kind === "sub" && places.find(({ id }) => id === place.of);
  return parent ? 1 + depthOf(parent, places) : 0;
}

/**
 * `places` are those of the same area, among which the parent is looked up, while `most` comes
 * from all areas.
 */
function Place({ place, places, most }: { place: StoragePlace; places: readonly StoragePlace[]; most: number }) {
  const { name, note, bytes, regen, kind, path } = place;
  // With most 200, bytes 50 and regen 20, the two parts take 15% and 10%: together the 25% that
  // the place has of the largest one. This needs regen to be no more than bytes.
  const share = (part: number) => ({ width: `${(part / most) * 100}%` });
  return (
    <tr data-reveal={path} title={path}>
      <td className="who" style={{ paddingLeft: depthOf(place, places) * 16 }}>
        {name} <span className={kind === "orphan" ? "left-behind" : "faint"}>{note && `· ${note}`}</span>
      </td>
      <td className="share">
        <span className="share-bar">
          <i style={{ ...share(bytes - regen), background: "var(--data)" }} />
          <i style={{ ...share(regen), background: REBUILT }} />
        </span>
      </td>
      <td className="num faint">{regen > 0 && sizeText(regen)}</td>
      <td className="num">{sizeText(bytes)}</td>
    </tr>
  );
}

/**
 * The head takes its size from area.bytes, not from the sum of its places. The words for what can
 * be rebuilt appear when some place has such bytes.
 */
function Area({ area, most }: { area: StorageArea; most: number }) {
  return (
    <table className="data storage-area">
      <thead>
        <tr data-reveal={area.path}>
          <th className="who" title={area.path}>
            <strong>{area.name}</strong> <span className="faint">{area.path}</span>
          </th>
          <th className="share" aria-label="Share" />
          <th className="num">
            {sum(area.places, regenOf) > 0 && (
              <>
                <i className="kind" style={{ background: REBUILT }} />
                Can be rebuilt
              </>
            )}
          </th>
          <th className="num">
            <strong>{sizeText(area.bytes)}</strong>
          </th>
        </tr>
      </thead>
      <tbody>
        {area.places.map((place) => (
          <Place key={place.id} place={place} places={area.places} most={most} />
        ))}
      </tbody>
    </table>
  );
}

/** What fills the disk, and what of it could go. Nothing is deleted here. */
export function Storage() {
  const report = useStorage();
  if (!report) return <div className="room-main" />;
  const { at, measuring, workspaces, data, active } = report;
  // The project that the window shows comes first.
  const areas = workspaces.toSorted(
    (a, b) => Number(b.path === active) - Number(a.path === active) || b.bytes - a.bytes,
  );
  // The app's own data may be absent; otherwise it comes after the projects, in the tables as in
  // the totals.
  const all = [...areas, ...(data ? [data] : [])];
  const places = all.flatMap((area) => area.places);
  if (!places.length)
    return (
      <Empty icon="data" title="Measuring what fills the disk">
        The projects, the agents' folders and the app's own data show here one after the other.
      </Empty>
    );
  const orphans = places.filter(({ kind }) => kind === "orphan");
  // At least 1, so that places of 0 bytes don't make Place divide by 0.
  const most = Math.max(1, ...places.map(({ bytes }) => bytes));
  return (
    <div className="room-main storage">
      <div className="figures">
        <Figure name="On the disk" value={sizeText(sum(places, ({ bytes }) => bytes))}>
          {counted(areas.length, "project")} and the app's own data
        </Figure>
        <Figure name="Can be rebuilt" value={sizeText(sum(places, regenOf))}>
          packages and builds
        </Figure>
        <Figure name="Left behind" value={sizeText(sum(orphans, ({ bytes }) => bytes))}>
          {counted(orphans.length, "folder")} without an agent
        </Figure>
        <div className="measured">
          <span className="note" role="status">
            {measuring ? "Measuring…" : at !== null && `Measured ${ago(at, Date.now())}`}
          </span>
          {measuring ? (
            <Spinner label="Measuring" />
          ) : (
            <SmallButton onClick={() => run(() => qm.measureStorage())}>
              <OutlineIcon name="reload" size={13} /> Measure again
            </SmallButton>
          )}
        </div>
      </div>
      <ul className="advice">
        {places.some(regenOf) && (
          <li>
            To make room, delete folders such as node_modules and dist where nobody works just now: the next install or
            build brings them back.
          </li>
        )}
        {orphans.length > 0 && (
          <li>Folders without an agent may still hold work that nobody committed. Look into them before they go.</li>
        )}
        <li>A right click on a line shows its folder.</li>
      </ul>
      {all.map((area) => (
        <Area key={area.path} area={area} most={most} />
      ))}
    </div>
  );
}
