import { memo } from "react";
import { fileIconName, filePicture } from "./fileIcons";

interface FileIconProps {
  path: string;
  folder?: boolean;
  open?: boolean;
}

/** The picture beside a file's or folder's name, which says all there is to say. */
export const FileIcon = memo(function FileIcon({ path, folder, open }: FileIconProps) {
  const { tone, box, strokes } = filePicture(fileIconName(path, folder, open));
  return (
    <svg
      className="file-icon"
      width={16}
      height={16}
      viewBox={`0 0 ${box} ${box}`}
      style={{ color: `var(--${tone})` }}
      strokeWidth={box / 12}
      aria-hidden="true"
    >
      {strokes.map(({ path: line, x, y }) => (
        <path key={x} d={line} transform={x || y ? `translate(${x} ${y})` : undefined} />
      ))}
    </svg>
  );
});
