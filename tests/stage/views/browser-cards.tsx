/*
 * Draws the whole app with a conversation in which an agent drives a browser through shell
 * commands. The talks grow out of one another: a common start, then a sign-in, then an ending that
 * is still running, finished or refused. A scene hands the items to the app as the chat of the
 * selected agent, opens the panel, waits for it to draw and may then scroll or press something in
 * it. Pictures come from one drawn image, whatever path is asked for.
 */
import { App } from "../../../src/renderer/shell/App";
import { showPanel } from "../../../src/renderer/state/layout";
import type { ChatItem } from "../../../src/shared/chat";
import { crew, FOLDER, stir } from "../crew";
import type { Scene } from "../stage";
import { talker } from "../talk";

const TOOL = "npx -y agent-browser@0.41.2";
/**
 * The commands further down name these refs: e2 and e3 are filled, e4 and e5 clicked. The labels
 * bring quotes, an ampersand and right-to-left writing.
 */
const PAGE = `- heading "Sign in" [level=1, ref=e1]
- textbox "Email" [ref=e2]
- textbox "Password" [ref=e3]
- button "Anmelden und weiter zur Kasse – “Größe & Menge” prüfen" [ref=e4]
- link "عربة التسوق" [ref=e5]`;
/**
 * The repeated part alone is 88 characters, on top of percent escapes and a query.
 */
const LONG = `http://localhost:5173/katalog/m%C3%BCtzen/${"sehr-lange-".repeat(8)}?sort=price&next=%2Fcart`;

/**
 * A function, since a talker changes in place: each ending needs a beginning of its own, or the
 * items of one would show up in the others.
 */
const start = () =>
  talker()
    .you("Look whether the sign-in works on a phone, too.")
    .call("Bash", { command: "npm run dev", run_in_background: true }, "Running in the background.")
    .call("Read", { file_path: "src/SignIn.tsx" }, "…")
    .says("The server runs. I go through the form as a customer would.");

const signsIn = () =>
  start()
    .call("Bash", { command: `${TOOL} open http://localhost:5173/login` }, "✓ Shop")
    .thinks()
    .call("Bash", { command: `${TOOL} set viewport 390 844 && ${TOOL} snapshot` }, PAGE)
    .call("Bash", { command: `${TOOL} fill @e2 kim@shop.test\n${TOOL} fill @e3 hunter2` }, "✓ Done")
    .call("Bash", { command: `${TOOL} screenshot shots/sign-in.png` }, "✓ Screenshot saved");

/**
 * The click has no result, which leaves the last command open.
 */
const running = signsIn().call("Bash", { command: `${TOOL} click @e4` });

const done = signsIn()
  .call("Bash", { command: `${TOOL} click @e4` }, "✓ Done")
  .call("Bash", { command: `${TOOL} click @e5` }, "✓ Done")
  .call("Bash", { command: `${TOOL} open '${LONG}'` }, "✓ Shop")
  .call("Bash", { command: `${TOOL} wait --text Warenkorb` }, "Exit code 1\n✗ Wait timed out after 30000ms", true)
  .call("Bash", { command: `${TOOL} screenshot /tmp/outside.png` }, "✓ Screenshot saved")
  .says("The sign-in works on a phone. The cart never appears after it: I look into that next.");

const refused = start().call(
  "Bash",
  { command: `${TOOL} open https://example.com && ${TOOL} snapshot` },
  "Permission to use Bash has been denied.",
  true,
);

/**
 * The escaping is needed because of the colours: a bare # in a data URL would begin a fragment and
 * cut the picture off.
 */
const picture = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="390" height="844"><rect width="390" height="844" fill="#fff"/><rect x="30" y="120" width="330" height="46" rx="8" fill="#dde"/><rect x="30" y="190" width="330" height="46" rx="8" fill="#dde"/><rect x="30" y="270" width="330" height="50" rx="8" fill="#36c"/></svg>`,
)}`;

const scene = (items: ChatItem[], resting = false, play?: () => void): Scene => ({
  answers: {
    ...crew({ resting }),
    "procs:list": () => [],
    "chat:get": () => ({ sessionId: "session-0", items, loading: false, more: false, bytes: 1000 }),
    "file:image": (_, path) => {
      // A relative path counts as inside the project, an absolute one as outside:
      // shots/sign-in.png is inside, /tmp/outside.png is not.
      const inside = !path.startsWith("/");
      // Without a slash lastIndexOf gives -1, so the slice starts at 0 and the whole path is the
      // name.
      const name = path.slice(path.lastIndexOf("/") + 1);
      return { path: `${FOLDER}/${path}`, name, kind: "image", size: 900, inside, src: picture };
    },
  },
  memory: { "qm.selected": "agent-0" },
  view: () => <App />,
  // The wait comes before the scene's own step because that step looks up elements of the panel.
  // Were they not drawn yet, the lookup would find nothing and the step would pass without a word.
  async play(stage) {
    if (!resting) stir(stage, 3);
    showPanel();
    await new Promise((wait) => setTimeout(wait, 700));
    play?.();
  },
});

export const scenes: Record<string, Scene> = {
  running: scene(running.items),
  done: scene(done.items, true, () => document.querySelector(".browse")?.scrollIntoView()),
  preview: scene(refused.items, true, () => document.querySelector<HTMLElement>(".browse > header > button")?.click()),
  refused: scene(refused.items, true),
  commands: scene(running.items, false, () => document.querySelector<HTMLElement>(".browse-more")?.click()),
};
