import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

/** The address of a development server that serves the page; absent when the page was built. */
export const developmentPage = process.env.QM_PAGE;

/** The built page lies beside the built main process. */
export const pageSource = () =>
  developmentPage ? { address: developmentPage } : { folder: join(dirname(fileURLToPath(import.meta.url)), "../page") };
