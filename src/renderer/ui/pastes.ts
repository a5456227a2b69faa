import { isLong } from "../../shared/pasted";
import { qm } from "./qm";

/** Tells what is pasted in any field: the rest was typed, and an agent's model may hear that it is the person's. */
export function tellPastes(): void {
  const tell = (data: DataTransfer | null) => {
    const text = data?.getData("text/plain") ?? "";
    if (isLong(text)) qm.tellPasted(text);
  };
  // Ahead of the editors, which keep it to themselves.
  document.addEventListener("paste", ({ clipboardData }) => tell(clipboardData), true);
  document.addEventListener("drop", ({ dataTransfer }) => tell(dataTransfer), true);
}
