import { useEffect, useState } from "react";
import { loadWidget } from "../text/editor/load";
import { toast } from "../ui/toasts";

export type Widget = Awaited<ReturnType<typeof loadWidget>>;

/** The code editor, once it is loaded. */
export function useWidget(): Widget | undefined {
  const [widget, setWidget] = useState<Widget>();
  useEffect(() => {
    let here = true;
    loadWidget().then((loaded) => here && setWidget(loaded), toast);
    return () => {
      here = false;
    };
  }, []);
  return widget;
}
