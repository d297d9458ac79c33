/** Formats text as inline code, so that Markdown shows it unchanged. */
export function code(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  const fence = '`'.repeat(longestRun(line) + 1);
  const padding = line.startsWith('`') || line.endsWith('`') ? ' ' : '';
  return `${fence}${padding}${line}${padding}${fence}`;
}

/** Returns a link with the name of a file that opens it. */
export function fileLink(name: string, path: string): string {
  return `[${code(name)}](${addressOf(path)})`;
}

/** Returns Markdown that shows an image file. */
export function picture(path: string): string {
  return `![](${addressOf(path)})`;
}

function addressOf(path: string): string {
  return encodeURI(path).replace(/[()#?]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`);
}

export function codeBlock(text: string, language = ''): string {
  const fence = '`'.repeat(Math.max(3, longestRun(text) + 1));
  return `${fence}${language}\n${text.replace(/\n$/, '')}\n${fence}`;
}

/** Returns a block for which the app shows a card for each file that the agent created. */
export function outputFiles(paths: readonly string[]): string {
  return codeBlock(paths.join('\n'), 'dolva-output');
}

const MAX_LINKS = 20;

/** Returns a paragraph that says where the former versions of changed files are, if there are any. */
export function formerFiles(copies: readonly (string | null | undefined)[]): readonly string[] {
  const kept = copies
    .filter((copy) => copy != null)
    .map((path) => fileLink(path.replace(/^.*[\\/]/, ''), path));
  if (kept.length === 0) return [];
  const more = kept.length > MAX_LINKS ? ` and ${kept.length - MAX_LINKS} more beside them` : '';
  return [`Former versions, kept for 30 days: ${kept.slice(0, MAX_LINKS).join(', ')}${more}`];
}

/** Returns a table whose first row contains the headings. */
export function table(rows: readonly (readonly (string | number)[])[]): string {
  const [headings = [], ...rest] = rows.map((row) => row.map((cell) => String(cell).replaceAll('|', '\\|')));
  return [headings, headings.map(() => '---'), ...rest].map((row) => `| ${row.join(' | ')} |`).join('\n');
}

export function bullets(lines: readonly string[]): string {
  return lines.map((line) => `- ${line}`).join('\n');
}

function longestRun(text: string): number {
  return Math.max(0, ...(text.match(/`+/g) ?? []).map((run) => run.length));
}
