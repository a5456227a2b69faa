import { PixelIcon } from "../../pixel/PixelIcon";
import type { Doer } from "./stepEdit";
import { ACTOR_WORD } from "./stepWords";

/** Who does a step. */
export const DoerIcon = ({ doer }: { doer: Doer }) => (
  <span className={`doer ${doer}`} title={`Done by ${ACTOR_WORD[doer]}`}>
    <PixelIcon name={doer === "reviewer" ? "review" : doer} scale={1.5} />
  </span>
);
