/** What a command of the browser tool does, in a word for the person; undefined for what they wouldn't notice. */
export function actionOf(method: string, params: Record<string, unknown>): string | undefined {
  switch (method) {
    case "Page.navigate":
      return "open";
    case "Page.reload":
      return "reload";
    case "Input.dispatchMouseEvent":
      if (params.type === "mousePressed") return "click";
      return params.type === "mouseWheel" ? "scroll" : "point";
    case "Input.insertText":
    case "Input.dispatchKeyEvent":
      return "type";
    case "Page.captureScreenshot":
      return "look";
    case "Accessibility.getFullAXTree":
      return "read";
    case "Emulation.setDeviceMetricsOverride":
      return "resize";
    case "Runtime.evaluate":
    case "Runtime.callFunctionOn":
      return "run";
    default:
      return undefined;
  }
}
