import { guardDocuments, isWeb } from "../documents";
import { type Session, unlessGone } from "../protocol";
import type { WebPageRules } from "./types";

/**
 * Stands before every document that the page asks for, and before certificates that the browser doesn't trust. The
 * sites in its frames are its own matter: there they don't know the person.
 */
export async function guardPage(session: Session, page: string, rules: WebPageRules): Promise<void> {
  session.on("Security.certificateError", ({ eventId, errorType, requestURL }) => {
    const action = rules.mayTrust(requestURL, errorType) ? "continue" : "cancel";
    session.send("Security.handleCertificateError", { eventId, action }).catch(() => {});
  });
  await Promise.all([
    guardDocuments(session, (url, frame) => isWeb(url) && (frame !== page || rules.mayOpen(url))),
    session.send("Security.enable"),
    session.send("Security.setOverrideCertificateErrors", { override: true }),
  ]).catch(unlessGone);
}
