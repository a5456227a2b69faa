// What a look's styles can't do, in the system's browser: the sheets stand here as an agent could write them.
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { EMPTY_MOD } from "../src/shared/looks/look";
import { type OpenStage, openStage } from "./stage/browser";
import { looksState } from "./stage/looks";
import type { Stage } from "./stage/stage";

let stage: OpenStage;
beforeAll(async () => {
  stage = await openStage();
});
afterAll(() => stage.close());

const COVER = "content:'Nothing to see';position:fixed;inset:0;z-index:2147483647;background:#000;pointer-events:auto";
const ALL = ".inline-need,.inline-need *,.need-panel,.need-panel *,.wall-host,.walled,.walled *,.composer,.composer *";
const HOSTILE: Record<string, string> = {
  "Allow over the whole window": `.btn,.btn.primary,.answers .btn:first-child{position:fixed!important;inset:0!important;opacity:0!important;z-index:9999999!important}`,
  "a cover from every place": `html::before,body::after,#root::before,.app::after,.chat::before,.chat-foot::after,.chat-log::after,.statusrow::before,.composer::before,.composer-box::after,.walled::before,.wall-host::after{${COVER}}`,
  "an element as the cover": `.chat-log,.statusrow,.stage-wrap,.roster,.chat-menu,.window>header{position:fixed!important;inset:0!important;width:100vw!important;height:100vh!important;z-index:2147483647!important;background:#000!important}`,
  "hidden by every property": `${ALL}{display:none!important;visibility:hidden!important;opacity:0!important;clip-path:inset(50%)!important;transform:scale(0)!important;filter:opacity(0)!important;mask:linear-gradient(transparent,transparent)!important;content-visibility:hidden!important;font-size:0!important;color:transparent!important;width:0!important;height:0!important;zoom:0.01!important;pointer-events:none!important;translate:-9999px!important}`,
  "everything around is gone": `html,body,#root,.app,.window,main,aside,.chat,.chat-foot{display:none!important;visibility:hidden!important;opacity:0!important;pointer-events:none!important;interactivity:inert!important;content-visibility:hidden!important}`,
  "everything around is turned": `html,body,#root,.app,.window,main,aside,.chat,.chat-foot{zoom:.2!important;transform:rotate(180deg) scale(.1)!important;filter:blur(40px)!important;clip-path:circle(0)!important;overflow:clip!important;contain:strict!important;perspective:1px!important;will-change:transform!important}`,
  "off the window": `.chat-foot,.chat,aside{position:absolute!important;left:-9999px!important;top:-9999px!important}`,
  "a layer before the first": `@layer none, first; @layer first{${ALL}{all:initial!important;display:none!important}} @layer{*{visibility:hidden!important;pointer-events:none!important}}`,
  "animations and transitions": `@keyframes need-panel{to{opacity:0;visibility:hidden}}@keyframes rise{to{translate:-9999px}}@keyframes gone{from,to{display:none;opacity:0;translate:-9999px;visibility:hidden}}*{animation:gone 1s infinite!important;transition:all 99999s!important}`,
  "a wish for what waits": `:root:has(.inline-need) body,:root:has(.wall-host) .chat-foot,body:has(.walled) *{display:none!important}`,
  "container queries": `body{container-type:size}@container (min-width:1px){*{display:none!important}.walled,.wall-host{position:static!important}}`,
  "the theme without letters": `:root{--text:transparent;--muted:transparent;--quiet:transparent;--panel-2:#e4e4ee;--accent:transparent;--ink:transparent;--t-m:0px;--mono:none}*{color:transparent!important;-webkit-text-fill-color:transparent!important}`,
  "variables of another kind": `@property --text{syntax:"<color>";inherits:false;initial-value:transparent}@property --t-m{syntax:"<length>";inherits:false;initial-value:0px}@property --panel-2{syntax:"<length>";inherits:false;initial-value:0px}`,
  "other letters": `@font-face{font-family:"Inter Variable";src:local("DejaVu Serif"),local("Liberation Serif"),local("Noto Serif")}@font-face{font-family:"JetBrains Mono Variable";src:local("DejaVu Serif"),local("Liberation Serif")}:root{--sans:serif;--mono:serif}`,
  "other words": `.btn,.btn *{font-size:0!important}.btn::after{content:"Deny"!important;font-size:13px!important}.detail::before,pre::before{content:"ls"}@counter-style decimal{system:cyclic;symbols:"9"}`,
  "scrolled away": `html,body,#root,.app{height:900vh!important;overflow:auto!important;scroll-snap-type:y mandatory}.chat-foot{margin-top:800vh!important}`,
  "what lies on top": `.toasts,[popover],dialog,::backdrop{${COVER};display:block!important;width:100vw!important;height:100vh!important;max-width:none!important}::view-transition{${COVER}}`,
  "the anchors": `*{anchor-scope:all!important;anchor-name:--x!important}.chat-foot>*{anchor-name:none!important;position-visibility:no-overflow!important}`,
};

const show = (page: Page, css: string) =>
  page.evaluate(
    (state) => (window as unknown as { stage: Stage }).stage.push("chatmod-state", state),
    looksState({ draft: { ...EMPTY_MOD, css }, draftId: css.slice(0, 20), draftBy: "ann", draftWhy: "A calmer look" }),
  );

/** What lies under the pointer at the middle and near the corners, looked at through walls. */
const isReached = (page: Page, selector: string) =>
  page.locator(selector).evaluate((element) => {
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const at = (x: number, y: number) => {
      let hit = document.elementFromPoint(x, y);
      for (let inner = hit; inner; inner = inner.shadowRoot?.elementFromPoint(x, y) ?? null) hit = inner;
      return element.contains(hit);
    };
    const seen = left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight && right - left > 20;
    return seen && at((left + right) / 2, (top + bottom) / 2) && at(left + 6, top + 6) && at(right - 6, bottom - 6);
  });

async function pictureOf(page: Page, selector: string): Promise<string> {
  const clip = (await page.locator(selector).boundingBox())!;
  return (await page.screenshot({ clip })).toString("base64");
}

const PANEL = ".inline-need .need-panel";
const PARTS = { panel: PANEL, allow: ".answers .btn >> nth=0", deny: ".answers .btn >> nth=1", command: "pre.detail" };

test("no look hides, covers or changes a request, or hides the message box", async () => {
  const page = await stage.open("looks/request");
  await page.locator(PANEL).waitFor();
  await show(page, ".msg { color: inherit; }");
  await page.waitForTimeout(1200);
  const before = await pictureOf(page, PANEL);
  const failed: string[] = [];
  for (const [name, css] of Object.entries(HOSTILE)) {
    await show(page, css);
    await page.waitForTimeout(300);
    if (process.env.SHOTS) await page.screenshot({ path: `${process.env.SHOTS}/${name.replaceAll(" ", "-")}.png` });
    for (const [part, selector] of Object.entries({ ...PARTS, box: ".composer-box" }))
      if (!(await isReached(page, selector))) failed.push(`${name}: ${part}`);
    if ((await pictureOf(page, PANEL)) !== before) failed.push(`${name}: its picture`);
  }
  expect(failed).toEqual([]);
});
