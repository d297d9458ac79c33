/** Shows the length of a text and its limit, such as "1,204 / 20,000". */
export function TextCounter({ text, limit }: { readonly text: string; readonly limit: number }) {
  return (
    <span className="text-ink-3 tabular-nums">
      {text.length.toLocaleString()} / {limit.toLocaleString()}
    </span>
  );
}
