/** Every place where the words stand in what is drawn, in order; closed folds and speakers' names are passed over. */
export function findIn(root: Element, words: string): Range[] {
  const wanted = words.trim();
  if (!wanted) return [];
  const form = new RegExp(wanted.replace(/[.*+?^${}()|[\]\\]/g, "\\$&"), "gi");
  const found: Range[] = [];
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null) {
    const places = [...node.data.matchAll(form)];
    const parent = node.parentElement;
    if (!places.length || !parent?.checkVisibility({ visibilityProperty: true }) || parent.closest(".who")) continue;
    for (const { 0: text, index } of places) {
      const range = new Range();
      range.setStart(node, index);
      range.setEnd(node, index + text.length);
      found.push(range);
    }
  }
  return found;
}
