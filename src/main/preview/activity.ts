/** What a command of the browser tool does to the page, such as "scrolls"; undefined for what nobody would notice. */
export function actionOf(method: string, params: Record<string, unknown>): string | undefined {
  switch (method) {
    case "Page.navigate":
      return "opens";
    case "Page.reload":
      return "reloads";
    case "Input.dispatchMouseEvent":
      if (params.type === "mousePressed") return "clicks on";
      return params.type === "mouseWheel" ? "scrolls" : "points at";
    case "Input.insertText":
    case "Input.dispatchKeyEvent":
      return "types into";
    case "Page.captureScreenshot":
      return "looks at";
    case "Accessibility.getFullAXTree":
      return "reads";
    case "Emulation.setDeviceMetricsOverride":
      return "resizes";
    case "Runtime.evaluate":
    case "Runtime.callFunctionOn":
      return "runs a script in";
    default:
      return undefined;
  }
}
