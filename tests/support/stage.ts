import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach } from "vitest";
import { type OpenStage, openStage } from "../stage/browser";

/** The stage for all tests of the file that asks for it. A page that is opened within a test is closed with it. */
export function onStage(options?: Parameters<typeof openStage>[0]): Pick<OpenStage, "open"> {
  let stage: OpenStage;
  let ofTest: Page[] | undefined;
  beforeAll(async () => {
    stage = await openStage(options);
  });
  afterAll(() => stage?.close());
  beforeEach(() => {
    ofTest = [];
  });
  afterEach(async () => {
    const pages = ofTest ?? [];
    ofTest = undefined;
    for (const page of pages) await page.close();
  });
  return {
    async open(...args) {
      const page = await stage.open(...args);
      ofTest?.push(page);
      return page;
    },
  };
}
