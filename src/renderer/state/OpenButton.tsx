import { IconButton, type IconButtonProps } from "../ui/Icons";
import { type PlainName, toggle, useOpen } from "./open";

type OpenButtonProps = Omit<IconButtonProps, "onClick" | "expanded" | "haspopup"> & { opens: PlainName };

/** A button that opens a dialog or large window, and closes it again. */
export function OpenButton({ opens, ...look }: OpenButtonProps) {
  const isOpen = useOpen(opens) !== undefined;
  return <IconButton {...look} haspopup expanded={isOpen} onClick={() => toggle(opens)} />;
}
