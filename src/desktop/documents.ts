import type { Session } from "./protocol";

export interface DocumentRules {
  allows(url: string, frame: string): boolean;
  /** Whether any site may stand in the frame, whatever it says itself. */
  embedded(frame: string): boolean;
  /** The request goes out. */
  leaving?(frame: string): Promise<unknown> | undefined;
  /** The answer is there. */
  arrived?(frame: string): void;
}

/**
 * Stands before every document that a page and the frames in its process ask for. One that isn't allowed is aborted:
 * what is shown stays.
 */
export async function guardDocuments(session: Session, rules: DocumentRules): Promise<void> {
  session.on("Fetch.requestPaused", ({ requestId, request, frameId, responseStatusCode, responseHeaders = [] }) => {
    const answer = async () => {
      if (responseStatusCode !== undefined) {
        rules.arrived?.(frameId);
        const redirected = responseStatusCode >= 300 && responseStatusCode < 400;
        const open = rules.embedded(frameId) && !redirected ? embeddable(responseHeaders) : undefined;
        if (!open) return session.send("Fetch.continueResponse", { requestId });
        // Only an answer given whole is judged by its new headers.
        const { body, base64Encoded } = await session.send("Fetch.getResponseBody", { requestId });
        return session.send("Fetch.fulfillRequest", {
          requestId,
          responseCode: responseStatusCode,
          responseHeaders: open,
          body: base64Encoded ? body : Buffer.from(body).toString("base64"),
        });
      }
      if (!rules.allows(request.url, frameId)) {
        return session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
      }
      await rules.leaving?.(frameId);
      return session.send("Fetch.continueRequest", { requestId });
    };
    // The page may be gone by now.
    answer().catch(() => {});
  });
  await session.send("Fetch.enable", {
    patterns: [
      { resourceType: "Document", requestStage: "Request" },
      { resourceType: "Document", requestStage: "Response" },
    ],
  });
}

export const isIn = (origin: string, url: string): boolean => URL.canParse(url) && new URL(url).origin === origin;

interface Header {
  name: string;
  value: string;
}

/**
 * The headers without what forbids a site to stand in a frame: here the frame is the person's browser tab. Undefined
 * when nothing forbids it.
 */
export function embeddable(headers: Header[]): Header[] | undefined {
  let changed = false;
  const kept = headers.flatMap((header) => {
    const name = header.name.toLowerCase();
    if (name === "x-frame-options") {
      changed = true;
      return [];
    }
    // The body comes unpacked.
    if (name === "content-encoding" || name === "content-length" || name === "transfer-encoding") return [];
    if (name !== "content-security-policy") return [header];
    const value = header.value
      .split(",")
      .map((policy) =>
        policy
          .split(";")
          .filter((rule) => !/^\s*frame-ancestors\b/i.test(rule))
          .join(";"),
      )
      .join(",");
    changed ||= value !== header.value;
    return [{ ...header, value }];
  });
  return changed ? kept : undefined;
}
