// Words marked in the page without changing it. Several views can mark under one name.

/** Marks the ranges; returns what takes the marks away. */
export function markRanges(name: string, ranges: readonly Range[], priority = 0): () => void {
  if (!ranges.length || !("highlights" in CSS)) return () => {};
  const marks = CSS.highlights.get(name) ?? new Highlight();
  marks.priority = priority;
  CSS.highlights.set(name, marks);
  for (const range of ranges) marks.add(range);
  return () => {
    for (const range of ranges) marks.delete(range);
  };
}
