const DESTRUCTIVE: readonly RegExp[] = [
  /\b(?:rm|rmdir|mv|cp|dd|tee|truncate|shred|unlink|rename|mkfs|del|erase|move|ren|format(?=\s+\w:)|(?:remove|move|copy|clear|set|out)-\w+|robocopy|(?:sed|perl)\s+(?:-\S+\s+)*(?:-\w*i|--in-place)|git\s+(?:reset|clean|checkout|restore|rebase))\b|-delete\b/i,
  // Short names of `Remove-Item`, and functions that PowerShell scripts call.
  /(?:^|[\n;&|({"']|\/c\s)\s*r[di]\s|::(?:Delete|Move|Copy|Replace|(?:Write|Append)All\w*)\(/i,
  // Scripts in Python.
  /\b(?:rmtree|removedirs|os\.(?:remove|replace)|shutil\.(?:move|copy\w*)|write_(?:text|bytes)|to_(?:csv|excel|json))\b|\.save\(|\b(?:open|ZipFile)\([^)]*,\s*(?:mode\s*=\s*)?["'][rbt]*[wax+]|\.open\((?:mode\s*=\s*)?["'][bt]*(?:[wax]|r[bt]*\+)[bt+]*["']/,
  // Scripts in Node.
  /\b(?:(?:rm|rmdir|unlink|rename|truncate|cp)Sync|(?:write|append|copy)File(?:Sync)?|createWriteStream)\b/,
];

const INSTALL =
  /\b(?:brew|apt|apt-get|dnf|pip3?|npm|winget|choco|cargo|gem|go)\s+(?:-\S+\s+)*(?:install|i|add|upgrade)\b|\bmsiexec\b/i;

const REDIRECTION = /(?<![02-9=-])>(?!&|\s*(?:\/dev\/null|\$null))/i;
/** Text in quotes, and what may contain a quote that begins no such text: escaped characters and comments. */
const QUOTED = /\\[\s\S]|(?<!\S)#.*|"(?:[^"\\]|\\[\s\S])*"|'[^']*'/g;
/** A shell that gets its commands as an argument, which is usually in quotes. */
const NESTED_SHELL = /\b(?:\w*sh|powershell)(?:\.exe)?\s(?:.*\s)?-\w*c|\bcmd(?:\.exe)?\s.*\/[ck]\b|\beval\b/i;

/**
 * Returns the kind of approval that a command needs. It decides the wording of the question, and whether the
 * Enter key approves the command; the user is always asked. `script` is code in another language that the
 * command runs, where ">" doesn't write to a file.
 */
export function riskOf(command: string, script = ''): string {
  const code = `${command}\n${script}`;
  if (DESTRUCTIVE.some((pattern) => pattern.test(code)) || redirects(command)) return 'destructive_shell';
  return INSTALL.test(command) ? 'install' : 'shell';
}

/** Whether a command writes output to a file. In quotes, ">" is usually a comparison in a script. */
function redirects(command: string): boolean {
  if (NESTED_SHELL.test(command)) return REDIRECTION.test(command);
  // Text in double quotes may contain commands. On Windows, a backslash before a quote doesn't escape it.
  const isCode = (part: string) => part.startsWith('\\') || /^"[\s\S]*(?:[\\`]|\$\()/.test(part);
  return REDIRECTION.test(command.replace(QUOTED, (part) => (isCode(part) ? part : ' ')));
}
