/*
 * Builds chats that hold forms written as fenced a2ui blocks, and shows them open, answered, twice
 * side by side and with unusual content. Each form is a flat list of components that refer to each
 * other by id, starting at root, plus a data model that the fields reach by path. The block
 * function turns both into message text, talker places that text in a conversation, and chatScene
 * makes a scene of it. Every scene goes through withForms, which registers the form parts before
 * anything is drawn.
 */
import type { ReactNode } from "react";
import { fillChats } from "../../../src/renderer/chat/parts";
import { forms } from "../../../src/renderer/forms/entry";
import { fillBlocks } from "../../../src/renderer/text/markdown/blocks";
import type { Scene } from "../stage";
import { talker } from "../talk";
import { chatScene, scenes as chats, Live } from "./chat";

const bound = (path: string) => ({ path });

/**
 * The order on screen comes from the children lists, not from the order of this array. The button
 * yes carries its five values as paths, for example tag as "/tag", so the names in its context,
 * the fields' paths and the keys of the data model have to agree.
 */
const release = [
  { id: "root", component: "Card", child: "all" },
  { id: "all", component: "Column", children: ["title", "about", "row", "where", "checks", "share", "line", "go"] },
  { id: "title", component: "Text", variant: "h3", text: "Release 2.4" },
  { id: "about", component: "Text", variant: "caption", text: "I tag it and write the notes once you say how." },
  { id: "row", component: "Row", children: ["name", "token"] },
  { id: "name", component: "TextField", label: "Name of the tag", value: bound("/tag") },
  { id: "token", component: "TextField", variant: "obscured", label: "Registry token", value: bound("/token") },
  {
    id: "where",
    component: "ChoicePicker",
    variant: "mutuallyExclusive",
    label: "Where does it go first?",
    options: [
      { label: "To the testers, for a day", value: "testers" },
      { label: "To everybody at once", value: "all" },
    ],
    value: bound("/where"),
  },
  {
    id: "checks",
    component: "ChoicePicker",
    variant: "multipleSelection",
    label: "What has to pass before?",
    options: [
      { label: "Unit tests", value: "unit" },
      { label: "The shop on a phone", value: "phone" },
      { label: "A restore of yesterday's backup, which takes about forty minutes on the old machine", value: "backup" },
    ],
    value: bound("/checks"),
  },
  {
    id: "share",
    component: "Slider",
    label: "Share of the orders that use it on the first day, in %",
    value: bound("/share"),
  },
  { id: "line", component: "Divider" },
  { id: "go", component: "Row", children: ["yes", "no"] },
  {
    id: "yes",
    component: "Button",
    variant: "primary",
    child: "yesText",
    action: {
      event: {
        name: "release",
        context: Object.fromEntries(["tag", "token", "where", "checks", "share"].map((key) => [key, bound(`/${key}`)])),
      },
    },
  },
  { id: "yesText", component: "Text", text: "Release it" },
  { id: "no", component: "Button", child: "noText", action: { event: { name: "wait" } } },
  { id: "noText", component: "Text", text: "Not yet" },
];

/**
 * Writes one JSON message per line: create the surface, give it its components, then fill its data
 * from the root path. All three carry the same surfaceId, which ties them together. JSON.stringify
 * escapes line breaks inside strings, so no message spills onto a second line.
 */
const block = (surfaceId: string, components: unknown[], value: object) =>
  `\`\`\`a2ui
${JSON.stringify({ version: "v0.9", createSurface: { surfaceId, catalogId: "basic" } })}
${JSON.stringify({ version: "v0.9", updateComponents: { surfaceId, components } })}
${JSON.stringify({ version: "v0.9", updateDataModel: { surfaceId, path: "/", value } })}
\`\`\``;

/**
 * Also used by the grid's scenes. The start values have no token, so that field begins without
 * one, and the single choice is given as a list of one, just like the multiple choice.
 */
export const ASKS = `The branch is green. Before I release it I need five things from you:

${block("release", release, { tag: "v2.4.0", where: ["testers"], checks: ["unit"], share: 10 })}

I wait here.`;

/**
 * The text a pressed button leaves in the chat. The surfaceId must be that of the form shown
 * earlier, and "yes" is the id of its primary button; the answered scene relies on both to pair
 * the answer with the form.
 */
const answer = (surfaceId: string, context: object) =>
  `A2UI action "release" (the answer to the form you showed): ${JSON.stringify({
    version: "v0.9",
    action: { name: "release", surfaceId, sourceComponentId: "yes", timestamp: "2026-12-30T10:00:00.000Z", context },
  })}`;

/**
 * Differs from the start values in every field, so an answered form that still showed the old ones
 * would stand out: the share goes from 10 to 35, for instance.
 */
const given = { tag: "v2.4.0-rc.1", token: "s3cret", where: ["all"], checks: ["unit", "backup"], share: 35 };

/**
 * One word without a place to break, followed by U+202E, the right-to-left override. It shows
 * whether a label overflows, and whether the reversed direction leaks into the text after it.
 */
const LONG = "Warteschlangenverwaltungsbenutzeroberflächenkomponente\u202egnihton";

/**
 * Some ids are used twice on purpose: h2 stands in the root and in card one, long in the root and
 * in the button yes. Others go without things: bare has neither child nor action, and fixed has a
 * literal value where the other fields have a path.
 */
const odd = [
  { id: "root", component: "Column", children: ["h1", "h2", "cards", "fixed", "slim", "ends", "long"] },
  { id: "h1", component: "Text", variant: "h1", text: "<b>Bold</b> & **stars** 🚢" },
  { id: "h2", component: "Text", variant: "h5", text: bound("/title") },
  { id: "cards", component: "Row", justify: "stretch", align: "stretch", children: ["one", "two"] },
  { id: "one", component: "Card", children: ["h2", "check"] },
  { id: "two", component: "Card", children: ["inner"] },
  { id: "inner", component: "Card", children: ["number"] },
  { id: "check", component: "CheckBox", label: LONG, value: bound("/on") },
  { id: "number", component: "TextField", variant: "number", label: "How many?", value: bound("/count") },
  { id: "fixed", component: "TextField", label: "Written out, so it stays", value: LONG },
  { id: "slim", component: "Slider", label: "Share", min: 0, max: 1, value: bound("/share") },
  { id: "ends", component: "Row", justify: "spaceBetween", children: ["bare", "yes"] },
  { id: "bare", component: "Button" },
  { id: "yes", component: "Button", variant: "primary", child: "long", action: { event: { name: "go" } } },
  { id: "long", component: "Text", text: `${LONG} ${LONG} and then all the other things` },
];

const withForms = (scene: Scene): Scene => ({
  ...scene,
  view(): ReactNode {
    // Done when the scene is viewed and before its own view is called, so the chat and its text
    // blocks find the form parts on their first render.
    fillChats([forms.chat!]);
    fillBlocks([forms.blocks!]);
    return scene.view();
  },
});

/**
 * Starts the talk afresh on each call, so the turns that answered adds are not shared with open
 * and twice.
 */
const asked = () => talker().you("Release 2.4, please.").says(ASKS);

/**
 * The scene twice borrows its chat:send from the live chat scene and renders Live two times over
 * the same answers. In odd, the same surfaceId appears in two messages with different data: the
 * first leaves out on, the second leaves out count, and the last message asks for a component
 * meant to stay as code.
 */
export const scenes: Record<string, Scene> = {
  twice: withForms({
    answers: { ...chatScene(asked().items).answers, "chat:send": chats.live!.answers!["chat:send"] },
    view: () => (
      <main style={{ display: "flex", height: "100%" }}>
        <Live />
        <Live />
      </main>
    ),
  }),
  open: withForms(chatScene(asked().items)),
  odd: withForms(
    chatScene(
      talker()
        .says(block("odd", odd, { title: "Left open", count: "3", share: 0.5 }))
        .you("Ask me again.")
        .says(block("odd", odd, { title: "Asked again", on: true, share: 0.25 }))
        .says(`What can't be drawn stays code:\n\n${block("no", [{ id: "root", component: "Video" }], {})}`).items,
    ),
  ),
  answered: withForms(
    chatScene(
      asked()
        .you(answer("release", given))
        .says("Thank you. I run the unit tests and the restore first, then everybody gets it.").items,
    ),
  ),
};
