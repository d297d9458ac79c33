/** Keeps both ends of a long text and says between them how much is missing. */
export function truncateMiddle(text: string, length: number): string {
  if (text.length <= length) return text;
  const marker = `\n…[truncated ${text.length - length} chars]…\n`;
  const kept = Math.max(0, length - marker.length);
  const tail = Math.floor(kept / 2);
  return text.slice(0, kept - tail) + marker + text.slice(text.length - tail);
}
