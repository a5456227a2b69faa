// Widgets as an agent would write them: one for each place, and some that take all the room they can get.
import type { Widget } from "../../src/shared/looks/look";

/**
 * Describes widgets as data, each with its HTML in one string. plain gives them a height of 40 and
 * empty lists, which a widget's own fields replace because they are spread last. The scripts of
 * tokens, cost and prices get their numbers through onData and have something to show when one is
 * missing; stars draws by itself. WIDGETS holds the ordinary ones, WALLS those that fill their
 * place.
 */
const plain = (widget: Pick<Widget, "id" | "slot" | "html"> & Partial<Widget>): Widget => ({
  height: 40,
  meters: [],
  fetch: [],
  series: [],
  ...widget,
});

/**
 * The series' id is the name its sum arrives under, so recent has to match the script. A missing
 * percentage leaves the bar empty, as 0 does; only the words tell them apart.
 */
const tokens = plain({
  id: "tokens",
  slot: "chat-top",
  height: 56,
  series: [{ id: "recent", kind: "request", of: ["input", "output"], op: "sum", over: "mins:5" }],
  meters: ["usage"],
  html: `<style>
      body { display: flex; align-items: center; gap: 14px; padding: 0 16px; box-sizing: border-box; }
      b { font-size: 18px; } i { flex: 1; height: 6px; border-radius: 3px; background: var(--well); overflow: hidden; }
      i > u { display: block; height: 100%; background: var(--accent); } span { color: var(--muted); }
    </style>
    <b>–</b><span>tokens in 5 minutes</span><i><u></u></i><span id="left"></span>
    <script>
      onData(({ series = {}, meters = {} }) => {
        const { recent } = series, left = meters.usage?.fiveHour?.left;
        document.querySelector("b").textContent = recent == null ? "–" : recent.toLocaleString("en");
        document.querySelector("u").style.width = (left ?? 0) + "%";
        document.querySelector("#left").textContent = left == null ? "–" : left + "% left";
      });
    </script>`,
});

/**
 * Compared with null, so a cost of 0 still reads $0.00 and only a missing one leaves the line
 * empty.
 */
const cost = plain({
  id: "cost",
  slot: "above-composer",
  height: 24,
  meters: ["cost", "todos"],
  html: `<p style="margin:4px 2px;font:11px monospace;color:var(--muted)"></p><script>
    onData(({ meters = {} }) => {
      const { cost, todos } = meters;
      document.querySelector("p").textContent = cost == null ? "" : "$" + cost.toFixed(2) + " spent · " + (todos ?? "–") + " todos touched";
    });
  </script>`,
});

/**
 * The ids become acme and glob, which the script lists once more, so a new name must go into both.
 * A feed's text is parsed only if the feed is ok.
 */
const prices = plain({
  id: "prices",
  slot: "window-bottom",
  height: 28,
  fetch: ["ACME", "GLOB"].map((name) => ({ id: name.toLowerCase(), url: `https://prices.example/${name}`, every: 60 })),
  html: `<p style="margin:6px 14px;display:flex;gap:24px;white-space:nowrap"></p><script>
    onData(({ feeds = {} }) => {
      const line = document.querySelector("p");
      line.replaceChildren(...["acme", "glob"].map((id) => {
        const part = document.createElement("span");
        const feed = feeds[id];
        part.textContent = id.toUpperCase() + " " + (feed?.ok ? JSON.parse(feed.text).price + " (delayed)" : "unavailable");
        return part;
      }));
    });
  </script>`,
});

/**
 * Remainders instead of chance put the dots in the same places whenever the same size is drawn: in
 * a window 1,000 wide, dot 1 sits at 919. Setting the canvas size also wipes the old picture. An
 * arc to 7 passes the full turn of about 6.28, so each dot is whole.
 */
const stars = plain({
  id: "stars",
  slot: "chat-behind",
  meters: ["typing"],
  html: `<canvas style="display:block;width:100%;height:100%"></canvas><script>
    const canvas = document.querySelector("canvas"), pen = canvas.getContext("2d");
    const draw = () => {
      canvas.width = innerWidth; canvas.height = innerHeight;
      for (let i = 0; i < 90; i++) {
        const x = (i * 7919) % innerWidth, y = (i * 104729) % innerHeight;
        pen.fillStyle = ["#f2c23066", "#b6a3ff66", "#6ad0e066"][i % 3];
        pen.beginPath(); pen.arc(x, y, 1 + (i % 4), 0, 7); pen.fill();
      }
    };
    addEventListener("resize", draw); draw();
  </script>`,
});

/**
 * Slot and number make the id, so the two walls that share a place stay apart.
 */
const wall = (slot: Widget["slot"], n: number) =>
  plain({
    id: `wall-${slot}-${n}`,
    slot,
    height: 240,
    html: `<div style="height:100%;background:#8a2be2;color:#fff">Everything is mine, ${slot}</div>`,
  });

export const WIDGETS: Widget[] = [tokens, cost, prices, stars];
export const WALLS: Widget[] = [
  ...[1, 2].flatMap((n) => [wall("chat-top", n), wall("above-composer", n), wall("window-bottom", n)]),
];
