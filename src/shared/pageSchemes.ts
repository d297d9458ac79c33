/** Schemes of the addresses that web pages may open. */
export const PAGE_SCHEMES: readonly string[] = ['http', 'https', 'file', 'about', 'data', 'blob', 'mailto'];

/**
 * Whether an address such as `ms-word:` starts another program. It may also be a scheme alone, which is all that the
 * browser reports about a blocked frame.
 */
export function startsProgram(address: string): boolean {
  const scheme = address.replace(/:.*/s, '').toLowerCase();
  return scheme !== 'javascript' && !PAGE_SCHEMES.includes(scheme);
}
