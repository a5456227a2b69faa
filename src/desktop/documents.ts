import type { Session } from "./protocol";

/**
 * Stands before every document that a page and the frames in its process ask for. One that isn't allowed is aborted:
 * what is shown stays.
 */
export async function guardDocuments(
  session: Session,
  allows: (url: string, frame: string) => boolean | Promise<boolean>,
): Promise<void> {
  session.on("Fetch.requestPaused", async ({ requestId, request, frameId }) => {
    const answer = (await allows(request.url, frameId))
      ? session.send("Fetch.continueRequest", { requestId })
      : session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    // The page may be gone by now.
    answer.catch(() => {});
  });
  await session.send("Fetch.enable", { patterns: [{ resourceType: "Document", requestStage: "Request" }] });
}

export const isIn = (origin: string, url: string): boolean => URL.canParse(url) && new URL(url).origin === origin;

export const isWeb = (url: string): boolean => /^https?:\/\/[^/]/i.test(url);
