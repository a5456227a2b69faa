// Pages of the stage, used again: a new address in the same page costs less than a new page and its end.
import type { BrowserContext, CDPSession, Page } from "playwright-core";
import { pace } from "../support/pace";

/** What leaves nothing behind in a page once it has another address; a page isn't used again after anything else. */
const HARMLESS =
  /^(then|getBy\w+|locator|evaluate|waitFor(Timeout|Function|Selector|LoadState)|screenshot|title|url|viewportSize|setViewportSize|reload|keyboard|mouse|type|press|insertText|move|click|dblclick|up|wheel)$/;
/** Parts of a page with methods of their own. */
const PARTS = new Set<string | symbol>(["keyboard", "mouse"]);

/** Shows a test its page; `onTrace` hears when the test does what would outlast the address. */
function watched<Part extends object>(part: Part, onTrace: () => void, own: Partial<Part> = {}): Part {
  return new Proxy(part, {
    get(_, key) {
      if (key in own) return own[key as keyof Part];
      if (typeof key === "string" && !key.startsWith("_") && !HARMLESS.test(key)) onTrace();
      const value = Reflect.get(part, key);
      if (PARTS.has(key)) return watched(value as object, onTrace);
      return typeof value === "function" ? value.bind(part) : value;
    },
  });
}

interface Kept {
  page: Page;
  tools: CDPSession;
  /** The scene it shows, for what it says of errors. */
  name: string;
}

/** Each page has a profile to itself while it is open. What the one before it left there is gone. */
export function createPages(origin: string, newProfile: () => Promise<BrowserContext>) {
  const profiles: BrowserContext[] = [];
  const left: Kept[] = [];

  async function newPage(): Promise<Kept> {
    const profile = profiles.pop() ?? (await newProfile());
    const page = await profile.newPage();
    page.once("close", () => profiles.push(profile));
    page.once("crash", () => void page.close());
    await profile.clearPermissions();
    await profile.clearCookies();
    const kept: Kept = { page, tools: await profile.newCDPSession(page), name: "" };
    await pace(page);
    page.on("pageerror", (error) => console.error(`${kept.name}: ${error.message}`));
    page.on("console", (message) => {
      if (message.type() === "error") console.error(`${kept.name}: ${message.text()}`);
    });
    return kept;
  }

  /** `before` runs in the page ahead of everything else. */
  async function open(name: string, size: { width: number; height: number }, before?: () => void) {
    const kept = (!before && left.pop()) || (await newPage());
    const { page, tools } = kept;
    kept.name = name;
    let spent = !!before;
    let closed = false;
    const now = page.viewportSize();
    if (now?.width !== size.width || now.height !== size.height) await page.setViewportSize(size);
    if (before) await page.addInitScript(before);
    await tools.send("Storage.clearDataForOrigin", { origin, storageTypes: "all" });
    await page.goto(`${origin}/${name}`);
    // On a busy computer a scene with a large diagram or the whole office takes its time.
    await page.waitForSelector("html[data-ready]", { state: "attached", timeout: 90_000 });
    await page.evaluate(() => document.fonts.ready);
    const close = async () => {
      if (closed) return;
      closed = true;
      if (spent || page.isClosed()) await page.close();
      else left.push(kept);
    };
    const onTrace = () => {
      spent = true;
    };
    return watched(page, onTrace, { close });
  }

  /** A scene that nobody looks at would go on drawing. */
  const rest = () => Promise.all(left.map(({ page }) => page.goto("about:blank")));

  return { open, rest };
}
