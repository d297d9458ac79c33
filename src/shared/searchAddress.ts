/** Returns the URL at which a search engine shows the results for a text. */
export function searchAddress(engine: string, text: string): string {
  return `${engine}?q=${encodeURIComponent(text)}`;
}
