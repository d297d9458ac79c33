import { holdsSecrets } from './thinking/secrets';

const SPACE = '[ \\t]+';

/**
 * Returns a pattern for an argument that runs no command and doesn't end before it seems to. Only variables and
 * `wildcards` are replaced in it. Typographic quotes are excluded because they also end a text in PowerShell.
 */
function argument(wildcards = ''): string {
  const text = [
    "'[^'‘-‟]*'",
    '"(?:[^"$\\\\`‘-‟]|\\$\\w)*"',
    `(?:[\\w.,:/~+=@${wildcards}-]|\\$\\w|\\\\(?=\\w))+`,
    '\\d?>\\s?(?:/dev/null|\\$null|&\\d)',
  ].join('|');
  return `(?:${text})(?![^\\s;&|])`;
}

/** Programs that only read and print, whatever their arguments are. They don't print what files contain. */
const READERS = [
  'basename|cd|df|dir|dirname|du|echo|ls|pwd|realpath|seq|stat|tr|wc|which',
  'get-(?:childitem|location)|(?:measure|select|sort)-object',
].join('|');
/** Programs that print what files contain. A wildcard could stand for a file with secrets. */
const PRINTERS = 'cat|cmp|cut|head|nl|tail|get-content|select-string';

/** Options with which `grep` doesn't search whole folders. */
const GREP_OPTION = '-[a-ce-qs-z\\d]+(?!\\S)';
/** Options with which `sort` and `uniq` don't write to a file. */
const SORT_OPTION = '-[bcdfghiknru\\d,.]+(?!\\S)';
/** Options with which `find` neither changes files nor runs programs. */
const FIND_OPTION = '-(?:empty|i?name|i?path|(?:max|min)depth|mtime|newer|not|o|print|size|type)(?!\\S)';

const COMMAND = [
  `(?:${READERS})(?:${SPACE}${argument('*?')})*`,
  `(?:${PRINTERS})(?:${SPACE}${argument()})*`,
  `grep(?:${SPACE}(?:${GREP_OPTION}|(?!['"]?-)${argument()}))*`,
  `(?:sort|uniq)(?:${SPACE}${SORT_OPTION})*`,
  // A wildcard could stand for a file that is named like an option, such as "-delete".
  `find(?:${SPACE}(?:${FIND_OPTION}|(?!['"]?[-$])${argument()}))*`,
].join('|');

const COMMANDS = new RegExp(`^\\s*(?:(?:${COMMAND})[ \\t]*(?:$|(?:[;|\\n]|&&|\\|\\|)\\s*))+$`, 'i');

/** Parts of commands that do more than they seem to. */
const EXCEPTIONS: readonly RegExp[] = [
  // Windows would sign in to the server of a path such as \\server\plans.
  /[\\/]{2}/,
  // On Linux, the program HEAD requests web pages.
  /\bHEAD\b/,
  // Variables may contain a key, an option or a part of a path.
  /\$(?!HOME(?![^\s"\\/])|null(?![^\s;&|]))\w/,
  /\benv\w*:|\benviron\b/i,
  // PowerShell also replaces wildcards in quotes, and `dir | cat` prints the files instead of their names.
  /\b(?:cat|get-content|select-string)\b.*[*?[]/is,
  /\b(?:dir|ls|get-childitem)\b[^|]*\|.*\b(?:cat|get-content|select-string)\b/is,
  // Hidden files and folders often contain passwords or keys, such as ~/.profile and .git/config.
  /(?<![^\s'"=:,\\/])\.[a-z]/i,
];

/**
 * Whether a shell command certainly changes no files, reaches no other computers and prints no passwords or keys,
 * because the model's server receives what it prints. This is only known of a few programs with plain arguments:
 * there are countless ways to write a command that looks harmless.
 */
export function onlyReads(command: string): boolean {
  if (!COMMANDS.test(command) || EXCEPTIONS.some((part) => part.test(command))) return false;
  // Except on Windows, shells remove the backslash from a path such as .e\nv.
  const names = `${command} ${command.replaceAll('\\', '')}`.split(/[\s'",:;=&|]/);
  return !names.some(holdsSecrets);
}
