// What the app's own items of the library tell agents.
import { TOOL } from "../../shared/mcp/office";
import { BROWSER_COMMAND } from "../../shared/preview";

/** Every opening text carries it whole, so it is short. */
export const VISUALS = `The chat draws more than text. Choose these forms yourself, unasked:
- How three or more parts connect, steps, states, a data model, a plan over time: first a fenced "mermaid" block (flowchart, sequenceDiagram, stateDiagram-v2, erDiagram, classDiagram, gantt, mindmap, timeline, gitGraph, quadrantChart), then a few lines. Draw only what you read or were told, never boxes in characters.
- Facts with several columns: a Markdown table. Maths: LaTeX.
- Two or more questions or options for the person: a form, see ${TOOL.library_get}('chat-forms').
Short answers and single questions stay plain text.`;

/**
 * The body of the chat-forms instruction. Its rule is on demand, so the opening text carries only
 * one line for it and this may be long. The example has one message a line and hangs together by
 * ids: root holds all, all holds title, pick and go, and go holds goText. Picker and button both
 * use the path /db, which starts as ["sqlite"], so a press without a change sends the context
 * {"db":["sqlite"]}. Renaming an id or path needs all its mentions changed. Any edit here has the
 * next sync rewrite the file.
 */
export const FORMS = `To ask the person several things at once, put a form into your reply: a fenced "a2ui" block of A2UI v0.9 messages, as one JSON list or one message a line.

- createSurface: a surfaceId, and the catalogId "basic".
- updateComponents: a flat list of components, each with an id of its own. The root's id is "root". A parent names its children by id: "children" in Row and Column, "child" in Card and Button.
- updateDataModel: the starting values, at the path "/". A component is bound to one by {"path": "/name"}.

Components:
- Text: text; variant h1 to h5, body or caption
- Row, Column: children, justify, align
- Card: child
- Divider
- Button: child (the id of a Text); variant "primary"; action: {"event": {"name": …, "context": {…}}}, whose context is read from paths
- TextField: label, value; variant shortText or obscured
- CheckBox: label, value (true or false)
- ChoicePicker: label, options (a list of label and value), value (a list); variant mutuallyExclusive or multipleSelection
- Slider: label, min, max, value

A block with any other component, a missing child or no root is shown as plain code. Show one form at a time, say in a line what it is for, and wait. When a Button is pressed, your next message is {"version":"v0.9","action":{…}} with name, surfaceId, sourceComponentId, timestamp and the context as the form was left.

\`\`\`a2ui
{"version":"v0.9","createSurface":{"surfaceId":"db","catalogId":"basic"}}
{"version":"v0.9","updateComponents":{"surfaceId":"db","components":[{"id":"root","component":"Card","child":"all"},{"id":"all","component":"Column","children":["title","pick","go"]},{"id":"title","component":"Text","text":"Which database?","variant":"h3"},{"id":"pick","component":"ChoicePicker","label":"Database","variant":"mutuallyExclusive","options":[{"label":"SQLite","value":"sqlite"},{"label":"Postgres","value":"postgres"}],"value":{"path":"/db"}},{"id":"go","component":"Button","child":"goText","variant":"primary","action":{"event":{"name":"choose","context":{"db":{"path":"/db"}}}}},{"id":"goText","component":"Text","text":"Use it"}]}}
{"version":"v0.9","updateDataModel":{"surfaceId":"db","path":"/","value":{"db":["sqlite"]}}}
\`\`\``;

/**
 * The body of the preview-browser skill, which syncBrowserSkill writes into SKILL.md. Any edit
 * changes the hash, so the next sync replaces that file in a library, along with changes the
 * person made to it. The command's name comes from BROWSER_COMMAND, but QM_BROWSER_CDP, the 403
 * answer and the words "not now" are plain text here: the compiler won't notice when they change
 * elsewhere. When an agent is to read this is said apart, in the rule that syncBrowserSkill gives,
 * and a library that has that rule keeps its old wording.
 */
export const BROWSER = `Your Preview tab is a real browser, on the logins that the person's Preview keeps; all agents share them. Use it when a page needs a browser: to log in, click through, fill in a form, read what a script draws, or see how a page looks. To fetch a page's text you don't need it.

It is set up already. The address of your own page is in the variable QM_BROWSER_CDP, which the tool reads by itself: the commands need no flags. Run them in the shell:

- ${BROWSER_COMMAND} open https://example.com
- ${BROWSER_COMMAND} snapshot -i: the page's controls, each with a reference such as @e1. Take it again after every move: the references change.
- ${BROWSER_COMMAND} click @e1
- ${BROWSER_COMMAND} fill @e2 "text"
- ${BROWSER_COMMAND} type @e2 "text"
- ${BROWSER_COMMAND} press Enter
- ${BROWSER_COMMAND} select @e3 "value"
- ${BROWSER_COMMAND} scrollintoview @e4
- ${BROWSER_COMMAND} set viewport 390 844: a phone; 820 1180 is a tablet, 1440 900 a desktop. Or: set device "iPhone 14". It stays until you set another or close the tool: run close when you are done checking.
- ${BROWSER_COMMAND} get text "main"
- ${BROWSER_COMMAND} get url
- ${BROWSER_COMMAND} eval "document.title"
- ${BROWSER_COMMAND} screenshot page.png
- ${BROWSER_COMMAND} wait --text "Saved"
- ${BROWSER_COMMAND} errors --json: what failed in the page's scripts. Also: console, and network requests.

A browser-automation library can connect to the same address over the Chrome DevTools Protocol.

What to know:
- One command for each call: no pipes, chains or shell variables. Claude Code may block those, and then nothing runs.
- When a command is blocked or the browser isn't available, never switch to another browser tool. Say which command was blocked and why, try the plain form once, then tell the person.
- An address with a query may be blocked by Claude Code's own check: open the site's plain address and use its search box.
- A CAPTCHA, a check for humans, or a login that the person must do is theirs, in the same Preview: ask, and wait. Never try to get around it.
- There is one tab, which open moves. No new windows, uploads or downloads.
- The person sees each action in a frame with your name and can disconnect you: work in steps that they can follow.
- A site on the internet that the person hasn't allowed yet waits for their answer in the Preview. When you are told so, ask them to answer and run the same command again; after "not now", don't try again.
- Servers on localhost share their logins, whatever their port. When another agent signs in to one, too, open yours as http://YOUR-NAME.localhost:PORT.
- The logins are the person's: sign in to nothing unasked, and never read out or save cookies.
- A 403 answer means that the person switched browser tools off or disconnected you: stop, and say so.
- When a command says that there is no page, open an address: that makes one.`;
