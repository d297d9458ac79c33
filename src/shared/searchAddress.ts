/** Where the search engine answers to a text. */
export function searchAddress(engine: string, text: string): string {
  return `${engine}?q=${encodeURIComponent(text)}`;
}
