import { Fragment } from "react";

/** A line with its code drawn as code; all else stands as it was written. */
export const CodeWords = ({ text }: { text: string }) =>
  text.split(/(?<!`)`([^`]+)`(?!`)/).map((part, at) => {
    const Part = at % 2 ? "code" : Fragment;
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have nothing else
    return <Part key={at}>{part}</Part>;
  });
