import { VIEWS } from "./views";

/** What every folder brings for one place of the window, in the order of the table. */
export function Each({ of: place }: { of: "Header" | "HeaderEnd" | "Notice" | "Beside" | "Bottom" | "Over" }) {
  return VIEWS.map((view, i) => {
    const Part = view[place];
    // biome-ignore lint/suspicious/noArrayIndexKey: the table never changes
    return Part && <Part key={i} />;
  });
}
