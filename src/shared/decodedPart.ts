/** Decodes a part of a URL. Text that isn't valid percent-encoding, such as "100%", is returned unchanged. */
export function decodedPart(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
