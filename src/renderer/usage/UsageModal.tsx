/*
 * Frames three pages, costs, allowances and storage, in one room with tabs. UsageModal holds the
 * chosen page and the range of days; the range goes to Costs alone. The bar and the foot change
 * with the page, and Refresh has a state of its own for the time a lookup takes.
 */
import { useState } from "react";
import { lookLimits } from "../state/limits";
import { Segments, Spinner, Tabs } from "../ui/Controls";
import { IconButton } from "../ui/Icons";
import { Room } from "../ui/Room";
import { run } from "../ui/toasts";
import { Allowances } from "./Allowances";
import { Costs } from "./Costs";
import { Storage } from "./Storage";
import "./usage.css";

type Page = "costs" | "allowances" | "storage";

/**
 * The keys are days. Object.entries gives them as strings, so the Segments below work with
 * String(range) and turn the choice back with Number.
 */
const RANGES = { 7: "7 days", 30: "30 days", 365: "A year" };
type Range = keyof typeof RANGES;

/**
 * The spinner takes the button's place while a lookup runs, so a second one can't be started from
 * here.
 */
function Refresh() {
  const [asking, setAsking] = useState(false);
  if (asking) return <Spinner label="Asking the programs" />;
  return (
    <IconButton
      icon="reload"
      label="Look the allowances up again"
      onClick={() => {
        setAsking(true);
        // The button comes back once the promise from run fulfils.
        void run(() => lookLimits(true)).then(() => setAsking(false));
      }}
    />
  );
}

/** What agents cost, how much of each allowance is left, and what fills the disk. */
export function UsageModal({ onClose }: { onClose(): void }) {
  // One page is mounted at a time, so going back to Storage mounts it anew and loads its report
  // again.
  const [page, setPage] = useState<Page>("costs");
  // Kept here rather than in Costs, so the range outlasts a visit to another tab.
  const [range, setRange] = useState<Range>(30);
  const bar = (
    <>
      <Tabs<Page>
        label="Usage"
        value={page}
        choices={[
          { value: "costs", label: "Costs" },
          { value: "allowances", label: "Allowances" },
          { value: "storage", label: "Storage" },
        ]}
        onChange={setPage}
      />
      <span className="end">
        {page === "costs" && (
          <Segments
            className="small"
            label="How far back"
            value={String(range)}
            choices={Object.entries(RANGES).map(([value, label]) => ({ value, label }))}
            onChange={(value) => setRange(Number(value) as Range)}
          />
        )}
        {page !== "storage" && <Refresh />}
      </span>
    </>
  );
  return (
    <Room
      title="Usage"
      lead="What the agents have cost, and how much of each allowance is left."
      className="usage-room"
      bar={bar}
      onClose={onClose}
      foot={
        page === "costs" && (
          <span className="note">Costs are what the programs report; ≈ marks an estimate from the price list.</span>
        )
      }
    >
      {page === "costs" ? <Costs days={range} /> : page === "allowances" ? <Allowances /> : <Storage />}
    </Room>
  );
}
