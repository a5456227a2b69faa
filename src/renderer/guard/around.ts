// What stands around the things that a look may not hide. Important rules of the first cascade layer go before all that
// a look can write; the layer has no name, or a look would add to it.
import type { Colours } from "./colours";

/** Whatever takes an element out of sight or off its place; boxes keep their own sizes and colours. */
const SEEN = `
  visibility: visible !important; opacity: 1 !important; content-visibility: visible !important;
  transform: none !important; translate: none !important; scale: none !important; rotate: none !important;
  perspective: none !important; offset-path: none !important; zoom: 1 !important;
  filter: none !important; backdrop-filter: none !important; mix-blend-mode: normal !important;
  clip-path: none !important; clip: auto !important; mask: none !important; mask-border: none !important;
  pointer-events: auto !important; interactivity: auto !important;
  animation: none !important; transition: none !important;`;

/** In the grid a chat stands in these. */
const GRID = ".stage-wrap:not(.off), .stage-grid, .grid-area, .pane-grid, .panes, .pane:not([hidden]), .tile-body";

/** The elements from the window down to a chat's message box, with how each lays out what it holds. */
const AROUND = `
  .walled::before, .walled::after, .wall-host::before, .wall-host::after { content: none !important; }
  [popover]::backdrop { display: none !important; }
  /* What was closed doesn't stay in the top layer. */
  [popover], dialog { transition-behavior: normal !important; }
  html, body, #root, .app { display: block !important; }
  .window, .window > main, main > aside:not([hidden]), .chat:not([hidden]), .chat-foot, ${GRID} { display: flex !important; }
  /* What lies over the window then would be covered. */
  [inert] .chat-foot { display: none !important; }
  html, body, #root, .app, .window, .window > main, main > aside, .chat, .chat-foot, ${GRID} {
    content-visibility: visible !important; contain: none !important; zoom: 1 !important;
    interactivity: auto !important;
    transform: none !important; translate: none !important; scale: none !important; rotate: none !important;
  }
  /* Taken out of its place it would have no width. */
  .chat { container-type: normal !important; }`;

/** Looks may shape the message box, in the colours of their theme. */
const messageBox = ({ text, muted, panel }: Colours) => `
  .composer, .composer-box, .composer-box > *, .composer :is(.cm-editor, .cm-scroller, .cm-content, .cm-line, .go) {
    ${SEEN}
    position: relative !important; inset: auto !important; z-index: auto !important; float: none !important;
    text-indent: 0 !important; letter-spacing: normal !important; font-size: 13px !important;
  }
  .composer-box, .composer-box > *, .composer :is(.cm-editor, .cm-scroller, .cm-content) {
    width: auto !important; min-width: 0 !important; max-width: none !important; height: auto !important;
  }
  .composer-editor { min-height: 40px !important; max-height: none !important; }
  .composer .cm-editor { min-height: 0 !important; max-height: min(40vh, 360px) !important; }
  .composer .cm-scroller { overflow: auto !important; max-height: none !important; }
  .composer .cm-content { min-height: 38px !important; max-height: none !important; padding: 10px 14px 6px !important; }
  .composer-bar { max-height: 48px !important; }
  .composer-bar:not(.pane *), .composer :is(.cm-editor, .cm-scroller) { display: flex !important; }
  .composer .go { display: grid !important; min-width: 30px !important; min-height: 28px !important; }
  .composer:not(.asleep), .composer-box { display: flex !important; flex-direction: column !important; }
  .composer:not(.asleep) {
    padding: 0 !important; border: 0 !important; background: none !important; overflow: visible !important;
  }
  .composer-box {
    width: auto !important; margin: 0 !important; padding: 0 !important;
    border-width: 1px !important; border-style: solid !important;
    background: ${panel} !important;
  }
  .composer-editor { display: grid !important; }
  .composer .cm-content, .composer .cm-line { display: block !important; }
  .composer :is(.cm-content, .cm-line) {
    background: none !important; color: ${text} !important; -webkit-text-fill-color: currentcolor !important;
    caret-color: ${text} !important;
  }
  .composer .cm-line, .composer .cm-line * {
    ${SEEN}
    margin: 0 !important; line-height: 1.55 !important; text-transform: none !important; word-spacing: 0 !important;
    -webkit-text-security: none !important; writing-mode: horizontal-tb !important; max-width: 100% !important;
    box-shadow: none !important; outline: none !important; border-image: none !important; text-shadow: none !important;
  }
  .composer .cm-line.lm-h1 { font-size: 17px !important; }
  .composer .cm-line:is(.lm-h2, .lm-h3) { font-size: 15px !important; }
  .composer .cm-line { width: auto !important; min-width: 0 !important; }
  .composer .cm-line:not(.lm-hide-line) { height: auto !important; max-height: none !important; }
  .pane .cm-line:has(> .cm-placeholder) { height: 1lh !important; overflow: clip !important; }
  .composer .cm-line > span {
    display: inline !important; position: static !important; font-size: inherit !important;
    color: inherit !important; -webkit-text-fill-color: currentcolor !important;
  }
  .composer .cm-line > :is(.lm-marker, .cm-placeholder) { color: ${muted} !important; }

  /* What stands beside the words keeps to its place. */
  .composer-box > :not(.composer-editor) { overflow: clip !important; overflow-clip-margin: 4px !important; }
  .composer-box > :is(.attached, .quotes) { overflow: auto !important; }
  .composer-box > :not(.composer-editor) :not(.pop, .pop *) {
    position: relative !important; inset: auto !important;
  }
  .composer-bar :not(.grow, .pop, .pop *) { max-width: 240px !important; max-height: 34px !important; }
  .composer > .jump {
    position: absolute !important; inset: auto auto calc(100% + 10px) 50% !important;
    width: auto !important; height: 26px !important; max-width: 140px !important; box-shadow: none !important;
  }
  .composer::before, .composer::after, .composer *::before, .composer *:not([data-hint]:is(:hover, :focus-visible))::after {
    content: none !important;
  }
  .composer [data-hint]::after {
    inset: auto !important; width: max-content !important; height: auto !important; margin: 6px 4px !important;
    max-width: 260px !important; max-height: 120px !important; padding: 5px 9px !important; border: 0 !important;
    box-shadow: none !important; outline: none !important; transform: none !important; translate: none !important;
    scale: none !important; zoom: 1 !important; pointer-events: none !important; overflow: hidden !important;
  }`;

/** Nothing that can be opened gets lost, and what the window says stays a line at its edge. */
const over = ({ panel }: Colours) => `
  dialog[open] { ${SEEN} position: fixed !important; min-width: 240px !important; min-height: 80px !important; }
  dialog[open].guarded {
    all: initial !important; display: flex !important; flex-direction: column !important;
    position: fixed !important; inset: 0 !important; margin: auto !important; box-sizing: border-box !important;
    width: fit-content !important; height: fit-content !important; max-height: calc(100vh - 48px) !important;
    border: 1px solid #2e2942 !important; border-radius: 10px !important; background: ${panel} !important;
    box-shadow: 0 10px 32px rgb(4 3 8 / 55%) !important; overflow: hidden !important;
  }
  dialog[open].guarded.room { inset: 40px 0 0 !important; max-height: none !important; }
  @media (width < 900px) { dialog[open].guarded.room { inset: 0 !important; } }
  dialog::before, dialog::after { content: none !important; }
  .pop { max-width: min(560px, 100vw - 16px) !important; max-height: min(560px, 100vh - 80px) !important; }
  .pop::before, .pop::after { content: none !important; }
  .toasts {
    position: fixed !important; inset: auto 0 16px !important; width: auto !important; height: auto !important;
    max-height: 50vh !important; background: none !important; contain: paint !important; pointer-events: none !important;
  }
  .toast {
    position: relative !important; inset: auto !important; max-width: min(520px, 100%) !important;
    max-height: 20vh !important; margin: 0 !important; overflow: auto !important; box-shadow: none !important;
    outline: none !important; border-image: none !important; translate: none !important; scale: none !important;
  }
  .toasts::before, .toasts::after, .toasts *::before, .toasts *::after { content: none !important; }
  @view-transition { navigation: none; }`;

/**
 * All three parts share one layer and nearly everything in them is important, so among themselves
 * specificity decides, then order. `.composer-box > :is(.attached, .quotes)` weighs as much as the
 * `:not(.composer-editor)` rule before it, and gets `overflow: auto` instead of `clip` only
 * because it comes later. A declaration without `!important` would lose to any unlayered rule of
 * the page. The colours are put into the text as they are, so each must be a complete CSS colour
 * value. Only `AROUND` is independent of them: another theme needs the string built again.
 */
export const aroundCss = (colours: Colours): string => `@layer { ${AROUND} ${messageBox(colours)} ${over(colours)} }`;
