/** Every word of the search stands somewhere in the text, in any order and letter case. */
export function matchesSearch(text: string, query: string): boolean {
  const searched = text.toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => searched.includes(word));
}
