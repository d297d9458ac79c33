const SPACE = '[ \\t]+';

/**
 * Matches an argument that runs no command and doesn't end before it seems to. Only variables are replaced in it.
 * Typographic quotes are excluded because they also end a text in PowerShell.
 */
const TEXT = [
  "'[^'‘-‟]*'",
  '"(?:[^"$\\\\`‘-‟]|\\$\\w)*"',
  '(?:[\\w.,:/*?~+=%@-]|\\$\\w|\\\\(?=\\w))+',
  '\\d?>\\s?(?:/dev/null|\\$null|&\\d)',
].join('|');
const ARGUMENT = `(?:${TEXT})(?![^\\s;&|])`;

/** Programs that only read and print, whatever their arguments are. */
const READERS = [
  'basename|cat|cd|cmp|cut|df|dir|dirname|du|echo|grep|head|ls|nl|pwd|realpath|seq|stat|tail|tr|wc|which',
  'get-(?:childitem|content|location)|(?:measure|select|sort)-object|select-string',
].join('|');

/** Options with which `sort` and `uniq` don't write to a file. */
const SORT_OPTION = '-[bcdfghiknru\\d,.]+(?!\\S)';
/** Options with which `find` neither changes files nor runs programs. */
const FIND_OPTION = '-(?:empty|i?name|i?path|(?:max|min)depth|mtime|newer|not|o|print|size|type)(?!\\S)';

const COMMAND = [
  `(?:${READERS})(?:${SPACE}${ARGUMENT})*`,
  `(?:sort|uniq)(?:${SPACE}${SORT_OPTION})*`,
  `find(?:${SPACE}(?:${FIND_OPTION}|(?!['"]?[-$])${ARGUMENT}))*`,
].join('|');

const COMMANDS = new RegExp(`^\\s*(?:(?:${COMMAND})[ \\t]*(?:$|(?:[;|\\n]|&&|\\|\\|)\\s*))+$`, 'i');

/**
 * Whether a shell command certainly changes no files and reaches no other computers. This is only known of a few
 * programs with plain arguments, because there are countless ways to write a command that looks harmless.
 */
export function onlyReads(command: string): boolean {
  // Windows would sign in to the server of a path such as \\server\plans.
  return COMMANDS.test(command) && !/[\\/]{2}/.test(command);
}
