// Mounts the scene that the address names: "?scene=kit/buttons". Without a name it lists them all.
import { type ReactNode, useEffect } from "react";
import { createRoot } from "react-dom/client";
import { beginning } from "../../src/renderer/connection";
import { watchDevice } from "../../src/renderer/ui/device";
import { watchHints } from "../../src/renderer/ui/hints";
import { loadLateViews } from "../../src/renderer/ui/late";
import { connect } from "../../src/renderer/ui/qm";
import "../../src/renderer/ui/kit";
import { makeStage, type Scene } from "./stage";

// Each file in views/ holds scenes by name.
const files = import.meta.glob<{ scenes: Record<string, Scene> }>("./views/*.tsx");
watchDevice();
watchHints();
const root = createRoot(document.getElementById("root")!);

async function allNames(): Promise<string[]> {
  const all = await Promise.all(
    Object.entries(files).map(async ([path, load]) => {
      const file = path.slice("./views/".length, -".tsx".length);
      return Object.keys((await load()).scenes).map((name) => `${file}/${name}`);
    }),
  );
  return all.flat();
}

/** Its effect is the last of the first drawing: the view hears by then what the scene pushes. */
function Drawn({ then, children }: { then(): void; children: ReactNode }) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    then();
  }, []);
  return children;
}

const wanted = new URLSearchParams(location.search).get("scene");
if (wanted) {
  const [file, name] = wanted.split("/") as [string, string];
  const scene = (await files[`./views/${file}.tsx`]!()).scenes[name]!;
  await loadLateViews();
  // What the page showed before could write there until it went.
  localStorage.clear();
  sessionStorage.clear();
  for (const [key, value] of Object.entries(scene.memory ?? {})) localStorage.setItem(key, value);
  const stage = makeStage(scene.answers ?? {});
  connect(stage.line);
  Object.assign(window, { stage });
  // As the app's page does, which else shows for a moment what an empty window has.
  if (scene.answers?.["workspaces:get"]) await beginning();
  const play = async () => {
    await scene.play?.(stage);
    document.documentElement.dataset.ready = "";
  };
  root.render(<Drawn then={() => setTimeout(play, 100)}>{scene.view()}</Drawn>);
} else {
  const names = await allNames();
  Object.assign(window, { scenes: names });
  root.render(
    <ul className="mono" style={{ padding: 24, height: "100%", overflow: "auto" }}>
      {names.map((name) => (
        <li key={name}>
          <a href={`?scene=${name}`}>{name}</a>
        </li>
      ))}
    </ul>,
  );
  document.documentElement.dataset.ready = "";
}
