import { extname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { binaryKindOf } from '../../shared/binaryFiles';
import { escapeRegExp } from '../../shared/escapeRegExp';
import { foldedText } from '../../shared/foldedText';
import { lastingCommands, RUN_COMMAND } from '../../shared/plainRequests';
import type { RunStartFrame } from '../../shared/protocol/frames';
import type { CommandCatalog } from '../../shared/protocol/rest';
import type { FolderList, FoundLines, TextWindow } from '../../shared/records/fileTools';
import type { ShotResult } from '../../shared/records/look';
import { approveCommand, formerFileAt, writeText } from './consent';
import { bullets, code, codeBlock, fileLink, formerFiles, outputFiles, picture, table } from './markdown';
import { offerIndex } from './offerIndex';
import { type Turn, Unable } from './Turn';

/** A request that the agent follows without a language model: a few plain words and an argument. */
interface PlainCommand {
  /** Name in the slash menu. */
  readonly id: string;
  readonly icon: string;
  readonly title: string;
  readonly example: string;
  /** Pattern of the words before the argument. It matches the title as well. */
  readonly words: string;
  /** Question to the user if the argument is missing. */
  readonly question?: string;
  readonly changes?: true;
  /** Returns the answer in Markdown. */
  run(argument: string, turn: Turn): Promise<string>;
}

const COMMANDS: readonly PlainCommand[] = [
  {
    id: 'list',
    icon: 'LayoutGrid',
    title: 'List the folder',
    example: 'list plans',
    words: 'list( the folder)?',
    run: listFolder,
  },
  {
    id: 'find',
    icon: 'TextSearch',
    title: 'Find a text',
    example: 'find fire door',
    words: 'find( a text)?',
    question: 'Which text should I look for?',
    run: findText,
  },
  {
    id: 'read',
    icon: 'FileCheck',
    title: 'Read a file',
    example: 'read notes.txt',
    words: 'read( a file)?',
    question: 'Which file should I read?',
    run: readFile,
  },
  {
    id: 'look-at',
    icon: 'Box',
    title: 'Look at a model or drawing',
    example: 'look at House.ifc',
    words: 'look at( a model or drawing)?',
    question: 'Which model or drawing should I look at?',
    run: lookAt,
  },
  {
    id: 'count',
    icon: 'ScanSearch',
    title: 'Count the elements of a model',
    example: 'count the elements of House.pln',
    words: 'count( the elements of)?( a model)?',
    question: 'Which model’s elements should I count?',
    run: countElements,
  },
  {
    id: RUN_COMMAND,
    icon: 'Workflow',
    title: 'Run a command',
    example: 'run git status',
    words: 'run( a command)?',
    question: 'Which command should I run?',
    changes: true,
    run: runCommand,
  },
  {
    id: 'write',
    icon: 'PencilRuler',
    title: 'Write a file',
    example: 'write notes.txt: Call Anna',
    words: 'write( a file)?',
    question: 'What should I write? For example, notes.txt: Call Anna',
    changes: true,
    run: writeFile,
  },
  {
    id: 'ask-me',
    icon: 'ListChecks',
    title: 'Ask me something',
    example: 'ask me something',
    words: 'ask me( something)?',
    async run(_, turn) {
      const titles = COMMANDS.filter(({ id }) => id !== 'ask-me').map(({ title }) => title);
      return followPlainCommand(await turn.ask('What should I do?', titles), turn);
    },
  },
];

/** Returns the commands for the slash menu, or none if a language model is used, which doesn't need them. */
export function commandCatalog(thinks: boolean): CommandCatalog {
  const items = COMMANDS.map(({ id, icon, title, example }) => ({
    id,
    icon,
    title,
    description: `In words: ${example}`,
  }));
  return { categories: thinks ? [] : [{ id: 'commands', title: 'Commands', items }] };
}

/** Returns a message as typed words: "/look-at House.ifc" becomes "look at House.ifc". */
export function typedWords({ message, commands }: RunStartFrame): string {
  const inWords = (text: string) =>
    text.trim().replace(/^\/([a-z-]+)(?!\S)/, (_, id: string) => id.replaceAll('-', ' '));
  const text = inWords(message);
  // A command that was chosen from the menu applies to the rest of its chat, so that "pine" searches for "pine".
  const active = lastingCommands(commands).findLast((id) => COMMANDS.some((command) => command.id === id));
  return active === undefined || findCommand(text) ? text : inWords(`/${active} ${text}`);
}

function findCommand(text: string): { readonly command: PlainCommand; readonly argument: string } | null {
  for (const command of COMMANDS) {
    const [beginning] = new RegExp(`^${command.words}(?!\\S)`, 'i').exec(text) ?? [];
    if (beginning !== undefined) return { command, argument: text.slice(beginning.length).trim() };
  }
  return null;
}

/** Carries out a message that begins with a command. Otherwise, says which commands there are. */
export async function followPlainCommand(text: string, turn: Turn): Promise<string> {
  const found = findCommand(text.trim());
  if (!found) {
    turn.misunderstand();
    return HELP;
  }
  const { command, argument } = found;
  if (command.changes && turn.looksOnly) {
    throw new Unable('I only look in this mode. Choose “Work” below the message box, and I’ll do it.');
  }
  return command.run(argument || (command.question ? await turn.ask(command.question) : ''), turn);
}

/** The service runs from `dist/service`. */
const README = fileURLToPath(new URL('../../README.md', import.meta.url));

const HELP = [
  'I don’t understand that. Without a language model, I only follow these commands:',
  bullets(COMMANDS.map(({ example }) => code(example))),
  `With a language model, you can ask in your own words. This file explains how to connect one: ${fileLink('README.md', README)}`,
].join('\n\n');

const MAX_LINES = 60;
/** Maximum number of characters that are shown of a line with a match. */
const MAX_WIDTH = 160;

function shortList(lines: readonly string[]): string {
  return bullets(lines.length > MAX_LINES ? [...lines.slice(0, MAX_LINES), '… and more'] : lines);
}

/** Returns the path of the file that the user means by its name or the end of its path. */
async function fileNamed(written: string, turn: Turn): Promise<string> {
  const { workplace } = turn;
  const path = workplace.resolve(written.replace(/^["“](.*)["”]$/, '$1'));
  const { entries } = await turn.use<FolderList>(
    'list_dir',
    { path: workplace.folder, name: workplace.fileNameOf(path) },
    { purpose: 'look through the project', detail: written, shownAs: 'search_files' },
  );
  const end = foldedText(workplace.nameOf(path));
  const files = entries.map((entry) => entry.path);
  return files.includes(path) ? path : (files.find((file) => foldedText(file).endsWith(end)) ?? path);
}

async function listFolder(written: string, turn: Turn): Promise<string> {
  const { workplace } = turn;
  const folder = workplace.resolve(written);
  const name = code(workplace.nameOf(folder));
  const { entries, folders_unreadable } = await turn.use<FolderList>(
    'list_dir',
    { path: folder },
    { purpose: `list ${name}`, detail: workplace.nameOf(folder) },
  );
  if (folders_unreadable) return `I have no permission to read ${name}.`;
  if (entries.length === 0) return `${name} is empty.`;
  const lines = entries.map(({ kind, path }) => {
    const fileName = workplace.fileNameOf(path);
    return kind === 'folder' ? code(`${fileName}/`) : fileLink(fileName, path);
  });
  return `${name} contains:\n\n${shortList(lines)}`;
}

async function findText(text: string, turn: Turn): Promise<string> {
  const { workplace } = turn;
  const { matches, note, folders_unreadable, files_too_large } = await turn.use<FoundLines>(
    'search_files',
    { root: workplace.folder, pattern: escapeRegExp(text) },
    { purpose: 'search the project', detail: text },
  );
  const found = matches.map(
    ({ path, line, text: content }) =>
      `${fileLink(workplace.nameOf(path), path)}, line ${line}: ${code(content.slice(0, MAX_WIDTH))}`,
  );
  const unread = [...(folders_unreadable ?? []), ...(files_too_large ?? [])];
  return [
    found.length > 0 ? `${code(text)} is in:\n\n${shortList(found)}` : `No text file contains ${code(text)}.`,
    ...(note ? ['There are too many files to search them all, so this isn’t complete.'] : []),
    ...(unread.length > 0
      ? [`I couldn’t search these:\n\n${bullets(unread.map((path) => code(workplace.nameOf(path))))}`]
      : []),
  ].join('\n\n');
}

async function readFile(written: string, turn: Turn): Promise<string> {
  const file = await fileNamed(written, turn);
  const name = turn.workplace.nameOf(file);
  const link = fileLink(name, file);
  const kind = binaryKindOf(file);
  if (kind !== null) return `I can’t read ${kind}, only plain text. Open it yourself: ${link}`;
  const about = { purpose: `read ${code(name)}`, detail: file };
  const { content, truncated } = await turn.use<TextWindow>(
    'read_file',
    { path: file, limit: MAX_LINES },
    about,
  );
  if (content === '') return `${link} is empty.`;
  return `${link} ${truncated ? 'begins with' : 'contains'}:\n\n${codeBlock(content)}`;
}

async function lookAt(written: string, turn: Turn): Promise<string> {
  const model = await fileNamed(written, turn);
  const link = fileLink(turn.workplace.nameOf(model), model);
  const name = code(turn.workplace.nameOf(model));
  const view = extname(model).toLowerCase() === '.pdf' ? 'drawing' : '3d';
  const { error, shots = [] } = await turn.use<{
    readonly error?: string;
    readonly shots?: readonly (ShotResult & { readonly path?: string })[];
  }>(
    'look_at_model',
    // Labels are for language models, which use them to identify elements.
    { model, shots: [{ view, labels: false }] },
    { purpose: `look at ${name}`, detail: model },
  );
  if (error) throw new Unable(`I couldn’t look at ${name}: ${error}`);
  return shots
    .map(({ title, path, notes = [] }) =>
      path === undefined ? `${link}: ${notes.join('. ')}` : `${link}, ${title}\n\n${picture(path)}`,
    )
    .join('\n\n');
}

/** Counts the elements of each type on each storey. In a Rhino model, the types are layers. */
const ELEMENTS = `
  SELECT e.category AS type, l.name AS storey, count(*) AS number
  FROM entities e LEFT JOIN entities l ON l.native_id = e.level_ref
  WHERE e.kind IN ('element', 'room') GROUP BY e.category, l.eid ORDER BY l.eid`;

interface Counted {
  readonly error?: string;
  readonly indexing?: string;
  readonly freshness?: { readonly fresh: boolean };
  /** Warning that the index lacks a part of the model. */
  readonly incomplete?: string;
  readonly rows?: readonly {
    readonly type: string;
    readonly storey: string | null;
    readonly number: number;
  }[];
}

async function countElements(written: string, turn: Turn): Promise<string> {
  const model = await fileNamed(written, turn);
  const name = turn.workplace.nameOf(model);
  const ask = () =>
    turn.use<Counted>(
      'model_query',
      { model, sql: ELEMENTS, limit: 2000 },
      { purpose: `count the elements of ${code(name)}`, detail: model },
    );
  let found = await ask();
  if (found.indexing === 'off') {
    await offerIndex(turn);
    found = await ask();
  }
  if (found.error) {
    // The rest of the message is for language models.
    const reason = found.error.replace(/ Read the model live.*$/s, '');
    const hint = 'Archicad and Revit read their own models. Connect them in the settings, under “Plugins”.';
    throw new Unable(found.indexing === 'plugin' ? `${reason}\n\n${hint}` : reason);
  }
  const { rows = [], incomplete, freshness } = found;
  const storeys = [...new Set(rows.flatMap(({ storey }) => storey ?? []))];
  const types = [...new Set(rows.map(({ type }) => type))].sort();
  const numbers = types.map((type) => {
    const counts = rows.filter((row) => row.type === type);
    const on = (storey: string) => counts.find((row) => row.storey === storey)?.number ?? '';
    return [typeName(type), counts.reduce((sum, { number }) => sum + number, 0), ...storeys.map(on)];
  });
  return [
    `The elements of ${fileLink(name, model)}:`,
    table([['Type', 'Total', ...storeys], ...numbers]),
    incomplete ?? (freshness?.fresh ? '' : 'The model may have changed since it was indexed.'),
  ].join('\n\n');
}

/** Revit's names of categories look like "OST_StructuralColumns". */
const typeName = (category: string): string =>
  category.replace(/^OST_/, '').replace(/(?<=[a-z])(?=[A-Z])/g, ' ');

const MAX_COMMAND_MS = 10 * 60_000;

async function runCommand(command: string, turn: Turn): Promise<string> {
  if (!(await approveCommand(turn, command))) return `All right, I haven’t run ${code(command)}.`;
  const {
    stdout,
    stderr,
    code: exitCode,
  } = await turn.shell(command, MAX_COMMAND_MS, `run ${code(command)}`);
  const output = `${stdout}\n${stderr}`.trim().split('\n').slice(-MAX_LINES).join('\n');
  const verdict =
    exitCode === null
      ? 'took longer than 10 minutes, so it was stopped'
      : exitCode === 0
        ? 'is done'
        : `failed with exit code ${exitCode}`;
  return `${code(command)} ${verdict}${output && `:\n\n${codeBlock(output)}`}`;
}

async function writeFile(written: string, turn: Turn): Promise<string> {
  const [, path = '', text = ''] = /^(.+?):\s+(.+)$/s.exec(written) ?? [];
  if (path === '')
    throw new Unable('Write the file’s name, a colon and the text: `write notes.txt: Call Anna`');
  const file = turn.workplace.resolve(path);
  const name = code(turn.workplace.nameOf(file));
  const saved = await writeText(turn, file, text, await formerFileAt(turn, file));
  if (!saved) return `All right, I haven’t written ${name}.`;
  return [`I’ve written ${name}.`, ...formerFiles([saved.former]), outputFiles([file])].join('\n\n');
}
