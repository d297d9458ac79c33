/**
 * Returns the name by which links within a Markdown document refer to each heading: in lower case, with
 * hyphens for spaces and without punctuation. Headings with the same text are numbered from the second one
 * on.
 */
export function headingIds(headings: readonly string[]): readonly string[] {
  const counts = new Map<string, number>();
  return headings.map((heading) => {
    const id = heading
      .trim()
      .toLowerCase()
      .replace(/[^\p{L}\p{M}\p{N}\p{Pc} -]/gu, '')
      .replaceAll(' ', '-');
    const count = counts.get(id) ?? 0;
    counts.set(id, count + 1);
    return count === 0 ? id : `${id}-${count}`;
  });
}
