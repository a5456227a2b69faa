import { ModBar } from "./bar/ModBar";
import { LookStyle } from "./LookStyle";
import { ShotAsk } from "./ShotAsk";

/** What a look brings into the window. */
export const Over = () => (
  <>
    <LookStyle />
    <ModBar />
    <ShotAsk />
  </>
);
