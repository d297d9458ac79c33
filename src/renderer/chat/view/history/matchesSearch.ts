import { foldedText } from '../../../../shared/foldedText';

/** Whether a text contains every word of the query, in any order and ignoring case. */
export function matchesSearch(text: string, query: string): boolean {
  const searched = foldedText(text);
  return foldedText(query)
    .split(/\s+/)
    .every((word) => searched.includes(word));
}
