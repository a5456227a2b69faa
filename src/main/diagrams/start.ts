import type { Frame } from "../app/start";
import { diagramHost } from "./host";

/** Where pages have the diagrams of replies drawn. */
export function startDiagrams({ desktop }: Frame): void {
  desktop.serve("diagrams", diagramHost);
}
