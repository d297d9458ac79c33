const FENCE = /^\s*(?:`{3}|~{3})/;

/** Changes each line of a Markdown text but those of code blocks. */
export function mapProse(text: string, change: (line: string) => string): string {
  let isCode = false;
  return text
    .split('\n')
    .map((line) => {
      if (FENCE.test(line)) isCode = !isCode;
      return isCode ? line : change(line);
    })
    .join('\n');
}
