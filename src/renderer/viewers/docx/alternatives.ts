/**
 * Some content is stored twice: as newer programs write it, and as a fallback for older ones. The library
 * only reads the fallback, and not everywhere, so this leaves nothing else. Returns whether anything had to
 * be changed.
 */
export function keepFallbacks(root: Element): boolean {
  const pairs = root.querySelectorAll('AlternateContent');
  for (const pair of pairs) {
    const kept = ['Fallback', 'Choice'].map((name) => pair.querySelector(`:scope > ${name}`)).find(Boolean);
    pair.replaceWith(...(kept?.childNodes ?? []));
  }
  return pairs.length > 0;
}
