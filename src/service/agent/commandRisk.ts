import { onlyReads } from './onlyReads';

const DESTRUCTIVE: readonly RegExp[] = [
  /\b(?:rm|rmdir|mv|cp|dd|tee|truncate|shred|unlink|rename|mkfs|del|erase|move|ren|format(?=\s+\w:)|(?:remove|move|copy|clear|set|out)-\w+|robocopy|(?:sed|perl)\s+(?:-\S+\s+)*(?:-\w*i|--in-place)|git\s+(?:reset|clean|checkout|restore|rebase|stash)|unzip\s+-\w*o\w*|tar\s+(?:-\w*)?x\w*)\b|-delete\b/i,
  // Short names of `Remove-Item`, and functions that PowerShell scripts call.
  /(?:^|[\n;&|({"']|\/c\s)\s*r[di]\s|::(?:Delete|Move|Copy|Replace|(?:Write|Append)All\w*)\(/i,
  // Scripts in Python.
  /\b(?:rmtree|removedirs|os\.(?:remove|replace)|shutil\.(?:move|copy\w*)|write_(?:text|bytes)|to_(?:csv|excel|json))\b|\.save\(|\b(?:open|ZipFile)\([^)]*,\s*(?:mode\s*=\s*)?["'][rbt]*[wax+]|\.open\((?:mode\s*=\s*)?["'][bt]*(?:[wax]|r[bt]*\+)[bt+]*["']/,
  // Scripts in Node.
  /\b(?:(?:rm|rmdir|unlink|rename|truncate|cp)Sync|(?:write|append|copy)File(?:Sync)?|createWriteStream)\b/,
];

const INSTALL =
  /\b(?:brew|apt|apt-get|dnf|pip3?|npm|winget|choco|cargo|gem|go)\s+(?:-\S+\s+)*(?:install|i|add|upgrade)\b|\bmsiexec\b/i;

/**
 * Programs that send what they are given, with the arguments that make some of them do so. No option may match in
 * two ways, because a command with many options would then take minutes to check.
 */
const SENDERS = [
  'curl|wget|nc|ncat|netcat|socat|telnet|ssh|scp|sftp|ftp|rsync|rclone|mailx?|mutt|sendmail',
  'dig|host|nslookup|ping|resolve-dnsname|iwr|irm|invoke-(?:webrequest|restmethod)|send-mailmessage',
  'start-bitstransfer|git\\s+(?:-c\\s+\\S+\\s+|-(?!c\\s)\\S+\\s+)*(?:push|send-email)',
  '(?:xdg-open|open|start|start-process|explorer)(?=\\s[^\\n;&|]*\\b(?!file:)[a-z]{3,}:)',
].join('|');
/** Matches what may precede the name of a program: the end of another command, and programs that run others. */
const BEFORE =
  '(?:^|[\\n;&|({`"\']|\\b(?:sudo|env|exec|time|nohup|command|xargs|then|do|else)\\s|-exec\\s)[^\\S\\n]*(?:-u\\s+\\S+\\s+|-(?!u\\s)\\S+\\s+|\\w+=\\S*\\s+)*';
const SENDING = new RegExp(`${BEFORE}(?:[^\\s;&|(){}"'\`]*[\\\\/])?(?:${SENDERS})(?:\\.exe)?(?=\\s|$)`, 'im');

/** Calls in scripts that reach other computers. */
const SENDING_CALLS: readonly RegExp[] = [
  // Python.
  /\b(?:import\s[^\n;]*|from\s+(?=[\w.]+\s+import\b))\b(?:urllib(?!\.parse)|requests|http|httpx|aiohttp|smtplib|ftplib|socket|paramiko)\b/,
  // Node.
  /\bfetch\(|\b(?:https?|net|tls|dgram|dns)\.(?:request|get|connect|createConnection|createSocket|lookup|resolve)\w*\(|\bnew WebSocket\(/,
  // PowerShell and Bash.
  /\bNet\.(?:WebClient|Http|Sockets|Mail|Dns)\b|\/dev\/(?:tcp|udp)\//i,
  // Programs that scripts start.
  /\b(?:system|popen|run|call|check_\w+|exec\w*|spawn\w*)\(\s*\[?\s*f?["'`](?:curl|wget|nc|ssh|scp|rsync)\b/i,
];

const REDIRECTION = /(?<![02-9=-])>(?!&|\s*(?:\/dev\/null|\$null))/i;
/** Text in quotes. Also matches escaped characters and comments, because a quote in them doesn't begin a text. */
const QUOTED = /\\[\s\S]|(?<!\S)#.*|"(?:[^"\\]|\\[\s\S])*"|'[^']*'/g;
/** A shell that gets its commands as an argument, which is usually in quotes. */
const NESTED_SHELL = /\b(?:\w*sh|powershell)(?:\.exe)?\s(?:.*\s)?-\w*c|\bcmd(?:\.exe)?\s.*\/[ck]\b|\beval\b/i;

/**
 * Returns the kind of approval that a command needs. Only a command that certainly just reads gets the kind `shell`,
 * which the Enter key approves. For all others, the kind is a guess that only decides the wording of the question.
 * `script` is code in another language that the command runs, where ">" doesn't write to a file.
 */
export function riskOf(command: string, script = ''): string {
  if (onlyReads(command)) return 'shell';
  const code = `${command}\n${script}`;
  const bare = withoutQuotedOperators(command);
  const has = (patterns: readonly RegExp[]) => patterns.some((pattern) => pattern.test(code));
  const isDestructive = has(DESTRUCTIVE) || REDIRECTION.test(bare);
  const isSending = has(SENDING_CALLS) || SENDING.test(bare);
  if (isSending) return isDestructive ? 'destructive_sending_shell' : 'sending_shell';
  if (isDestructive) return 'destructive_shell';
  return INSTALL.test(command) ? 'install' : 'unclear_shell';
}

/**
 * Removes operators such as ";" and ">" from quoted text. There, they usually belong to a pattern or to a script,
 * and neither separate commands nor write to a file.
 */
function withoutQuotedOperators(command: string): string {
  if (NESTED_SHELL.test(command)) return command;
  // Text in double quotes may contain commands. On Windows, a backslash before a quote doesn't escape it.
  const isCode = (part: string) => part.startsWith('\\') || /^"[\s\S]*(?:\\"|`|\$\()/.test(part);
  return command.replace(QUOTED, (part) => (isCode(part) ? part : part.replace(/["'`;&|(){}<>\n]/g, ' ')));
}
