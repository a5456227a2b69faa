/** A command line whose options ("--run") stay in one piece as long as a line has room for them. */
export const CommandText = ({ text }: { text: string }) =>
  text.split(/((?<!\S)-\S{1,40}(?!\S))/).map((part, at) =>
    at % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts stand as they are
      <span className="unbroken" key={at}>
        {part}
      </span>
    ) : (
      part
    ),
  );
