import { Fragment } from "react";

/** A path that breaks behind its folders where it is too long for its line. */
export const PathText = ({ path }: { path: string }) =>
  path.split(/(?<=[\\/])/).map((part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts stand as they are
    <Fragment key={at}>
      {part}
      <wbr />
    </Fragment>
  ));
