/**
 * Holds pairs of a name and its sign, from which `EMOJI` is built once as the module loads. The
 * pattern wants a single space within a pair, so a pair can't be split over two lines, while a
 * line end between pairs does no harm. A name without its sign would mispair what follows on its
 * line. Several names may share a sign, as "+1" and "thumbsup" do, but of a repeated name the last
 * entry wins.
 */
const TABLE = `
tada 🎉 rocket 🚀 +1 👍 thumbsup 👍 -1 👎 thumbsdown 👎 smile 😄 grinning 😀 joy 😂 wink 😉 heart ❤️ fire 🔥 sparkles ✨ star ⭐
warning ⚠️ x ❌ white_check_mark ✅ heavy_check_mark ✔️ check ✅ question ❓ exclamation ❗ bulb 💡 bug 🐛 wrench 🔧 hammer 🔨
gear ⚙️ lock 🔒 unlock 🔓 key 🔑 memo 📝 book 📖 books 📚 link 🔗 package 📦 zap ⚡ boom 💥 eyes 👀 thinking 🤔 clap 👏 pray 🙏
muscle 💪 ok_hand 👌 wave 👋 raised_hands 🙌 point_right 👉 point_left 👈 rotating_light 🚨 construction 🚧 lipstick 💄 art 🎨
recycle ♻️ hourglass ⏳ alarm_clock ⏰ calendar 📅 chart_with_upwards_trend 📈 mag 🔍 globe_with_meridians 🌐 computer 💻
keyboard ⌨️ robot 🤖 ghost 👻 skull 💀 poop 💩 cry 😢 sob 😭 angry 😠 sunglasses 😎 sweat_smile 😅 rofl 🤣
slightly_smiling_face 🙂 upside_down_face 🙃 neutral_face 😐 confused 😕 scream 😱 sleeping 😴 zzz 💤 coffee ☕ beer 🍺 pizza 🍕
cake 🍰 trophy 🏆 medal 🏅 gift 🎁 balloon 🎈 sun ☀️ cloud ☁️ rainbow 🌈 snowflake ❄️ seedling 🌱 evergreen_tree 🌲 cat 🐱 dog 🐶
penguin 🐧 whale 🐳 octopus 🐙 bee 🐝 turtle 🐢 arrow_right ➡️ arrow_left ⬅️ arrow_up ⬆️ arrow_down ⬇️ information_source ℹ️
no_entry ⛔ stop_sign 🛑 checkered_flag 🏁 white_circle ⚪ red_circle 🔴 large_blue_circle 🔵 green_heart 💚 blue_heart 💙
yellow_heart 💛 purple_heart 💜 100 💯`;

/** Short names, as written between two colons. */
export const EMOJI: ReadonlyMap<string, string> = new Map(
  [...TABLE.matchAll(/(\S+) (\S+)/g)].map(([, name, sign]) => [name!, sign!]),
);
