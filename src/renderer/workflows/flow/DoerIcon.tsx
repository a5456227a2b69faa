import type { Doer } from "../../../shared/workflows/stepEdit";
import { PixelIcon } from "../../pixel/PixelIcon";
import { ACTOR_WORD } from "./steps";

/** Who does a step. */
export const DoerIcon = ({ doer }: { doer: Doer }) => (
  <span className={`doer ${doer}`} title={`Done by ${ACTOR_WORD[doer]}`}>
    <PixelIcon name={doer === "reviewer" ? "review" : doer} scale={1.5} />
  </span>
);
