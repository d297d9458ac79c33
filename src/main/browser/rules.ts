/** The functions below decide which addresses the built-in browser accepts for which purpose. */

export function mayEmbed(address: string): boolean {
  return /^(?:https?:|file:|about:blank)/i.test(address);
}

export function mayNavigate(address: string): boolean {
  return /^(?:https?|file|about|data|blob):/i.test(address);
}

export function becomesTab(address: string): boolean {
  return /^(?:https?|file):/i.test(address);
}

/** Whether a web page may open an empty window, which it fills itself, or a document that it has created. */
export function isOwnDocument(address: string): boolean {
  return /^(?:about:blank$|blob:)/i.test(address);
}

export function isWebAddress(address: string): boolean {
  return /^https?:/i.test(address);
}

export function isFileAddress(address: string): boolean {
  return /^file:/i.test(address);
}

export function isMailAddress(address: string): boolean {
  return /^mailto:/i.test(address);
}
