/** Whether a text contains every word of the query, in any order and ignoring case. */
export function matchesSearch(text: string, query: string): boolean {
  const searched = text.toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => searched.includes(word));
}
