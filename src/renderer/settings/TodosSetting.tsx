import { useState } from "react";
import { patchPrefs, useProjects } from "../state/projects";
import { Labelled } from "../ui/Controls";
import { Setting } from "./Setting";
import { TrackingCost } from "./TrackingCost";

const MOST_LISTS = 1_000;

/** Whether the person's requests become tasks; `limits` asks how many lists agents may make, too. */
export function TodosSetting({ limits }: { limits: boolean }) {
  const tracking = useProjects(({ prefs }) => prefs?.todoTracking);
  if (!tracking) return null;
  const isFull = tracking === "full";
  return (
    <Setting
      name="Track requests as todos"
      about="What you ask of agents shows on the project's todo board"
      on={isFull}
      onChange={(on) => patchPrefs({ todoTracking: on ? "full" : "deferred" })}
    >
      <TrackingCost full={isFull} />
      {limits && <ListLimit />}
    </Setting>
  );
}

function ListLimit() {
  const saved = useProjects(({ prefs }) => prefs?.todoListLimit ?? 0);
  const [typed, setTyped] = useState(String(saved));
  const isLimit = (text: string) => /^\d+$/.test(text) && Number(text) <= MOST_LISTS;
  return (
    <Labelled
      label="Most lists that agents may make"
      note="0 is no limit. You can always add more yourself."
      wrong={isLimit(typed) ? undefined : `A whole number up to ${MOST_LISTS.toLocaleString("en-US")}.`}
    >
      <input
        className="field list-limit"
        inputMode="numeric"
        value={typed}
        onChange={({ target }) => {
          setTyped(target.value);
          if (isLimit(target.value)) patchPrefs({ todoListLimit: Number(target.value) });
        }}
      />
    </Labelled>
  );
}
