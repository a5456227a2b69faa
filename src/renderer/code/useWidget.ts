/*
 * Starts one load when the component mounts and renders again with the module once it comes; until
 * then callers get undefined.
 */
import { useEffect, useState } from "react";
import { loadWidget } from "../text/editor/load";
import { lookUp } from "../ui/lookUp";
import { toast } from "../ui/toasts";

export type Widget = Awaited<ReturnType<typeof loadWidget>>;

/** The code editor, once it is loaded. */
export function useWidget(): Widget | undefined {
  const [widget, setWidget] = useState<Widget>();
  useEffect(() => lookUp(loadWidget, setWidget, { fail: toast }), []);
  return widget;
}
