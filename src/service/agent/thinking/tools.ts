import { lstat } from 'node:fs/promises';
import { realPathOf } from '../../../node/realPathOf';
import { binaryKindOf } from '../../../shared/binaryFiles';
import { holdsSecrets } from '../../../shared/holdsSecrets';
import { record } from '../../../shared/read';
import { NO_FILE, type SavedTable, type TextWindow } from '../../../shared/records/fileTools';
import {
  LOOKING_TOOLS,
  listed,
  objectSchema,
  type ToolDescription,
  text,
} from '../../../shared/records/lookingTools';
import type { Fields } from '../../http/Fields';
import {
  approveCommand,
  approveWriting,
  changeFile,
  type FormerFile,
  formerFileAt,
  lineCount,
  writeText,
} from '../consent';
import { findPath } from '../findPath';
import { offerIndex } from '../offerIndex';
import type { ShellAnswer, WrittenFile } from '../outcomes';
import { type Turn, Unable } from '../Turn';
import { editOf } from './editOf';
import { fittingLines } from './fittingLines';
import { folderLines } from './folderLines';
import { isFormula } from './isFormula';
import { ADD_TO_CHAT, READS_XML } from './prompt';
import type { SeenLines } from './SeenLines';
import { type Seen, seenOutcome } from './seen';
import { textNumberColumns } from './textNumberColumns';

/** State that the tools of one run share. */
export interface ToolContext {
  readonly turn: Turn;
  /** Files with secrets that the user allows the model to read. */
  readonly allowed: Set<string>;
  /** Files with secrets that the user keeps from the model. The run doesn't ask for them again. */
  readonly declined: Set<string>;
  /** Copies of the former files, keyed by the path of each file that the run has written; null if it is new. */
  readonly written: Map<string, string | null>;
  /** Files in `written` that a later command has deleted, as models often do with their scripts. */
  readonly deleted: Set<string>;
  readonly seen: SeenLines;
  /** Folders with copies of the files that commands have replaced. */
  readonly replaced: Set<string>;
  /** Files for which the model has been told that `write_file` would remove most lines. */
  readonly shortened: Set<string>;
  /** Set once the run has offered to index the project's models. Rejects if the user doesn't want that. */
  indexed: Promise<void> | null;
}

export interface CallDetails {
  readonly id: string;
  /** Maximum number of characters of the result. The rest is cut off. */
  readonly room: number;
}

export interface ThinkingTool extends ToolDescription {
  /** The tool changes something or asks the user, so its calls run one after another. */
  readonly inTurn?: true;
  readonly changes?: true;
  /** Returns the result for the model. If it throws `Unable`, the model gets the message instead. */
  run(args: Fields, context: ToolContext, call: CallDetails): Promise<string | Seen>;
}

/** Tables that the agent has written since the service was started, keyed by path. Only these may be replaced. */
const ownTables = new Map<string, SavedTable>();

export const DECLINED = 'The user declined. Don’t try to do it another way.';
const COMMAND_MS = 10 * 60_000;
/** Maximum number of characters, so that the card still shows the command. */
const MAX_PURPOSE = 300;
/** Matches the note on files that the agent's command has replaced. */
const REPLACED = /^Files that the command has replaced are kept for 30 days in (.+)$/m;

const looking = Object.entries(LOOKING_TOOLS).map(([name, description]): [string, ThinkingTool] => [
  name,
  {
    ...description,
    async run(args, context, { room }) {
      const given: Record<string, unknown> = { ...args.all };
      // The index tools also accept part of a model's name, which isn't a path.
      for (const field of name === 'look_at_model' ? ['model'] : ['path', 'root']) {
        if (given[field] === undefined) continue;
        const path = await pathOf(args.text(field), context);
        await allowReading(path, context);
        given[field] = path;
      }
      if (name === 'read_file') refuseBinary(String(given.path));
      if (/\.pdf$/i.test(String(given.model))) given.shots = withPageNames(given.shots);
      // The chat shows the whole path of a folder, and would cut off its end, which says the most.
      const shown = name === 'list_dir' ? { detail: context.turn.workplace.nameOf(String(given.path)) } : {};
      const look = async () => {
        const outcome = await context.turn.perform(
          'function',
          { name, arguments: given },
          seenOutcome,
          shown,
        );
        if ('failure' in outcome) throw new Unable(outcome.failure);
        return outcome.answer;
      };
      const seen = await look();
      if (name === 'list_dir') return { ...seen, output: folderLines(seen.output) };
      if (name === 'read_file') return wholeLines(args, String(given.path), seen, room);
      if (seen.indexing !== 'off') return seen;
      context.indexed ??= offerIndex(context.turn);
      await context.indexed;
      return look();
    },
  },
]);

/** Turns numbers of pages into their names. The app would take 1 for the second page, as an index. */
function withPageNames(shots: unknown): unknown {
  if (!Array.isArray(shots)) return shots;
  return shots.map((shot) =>
    typeof shot?.drawing === 'number' ? { ...shot, drawing: `Page ${shot.drawing}` } : shot,
  );
}

/** Throws if a file can't be read as text. A small PDF would come as its source code. */
function refuseBinary(path: string): void {
  const kind = binaryKindOf(path);
  if (kind === null || kind === 'pictures') return;
  const hints = [
    /\.(?:xls[xm]?|docx)$/i.test(path) && `To get the exact text, ${ADD_TO_CHAT}.`,
    /\.(?:xls|xlt|doc|dot|ppt)[xm]$/i.test(path) && `For many or long files, a command ${READS_XML}.`,
  ];
  const hint = hints.filter(Boolean).join(' ') || 'look_at_model shows PDF files, models and drawings.';
  throw new Unable(`${kind} can’t be read as text. ${hint}`);
}

/** Throws if a file can't hold plain text, before the user is asked whether it may be written. */
function refuseText(path: string): void {
  const kind = binaryKindOf(path);
  if (kind === null) return;
  const hint = kind === 'Excel files' ? ' save_table writes them.' : '';
  throw new Unable(`${kind} don’t contain plain text, so nothing was written.${hint}`);
}

/**
 * Throws unless the user allows the model's server to receive the file. Asks a question, because approvals
 * may be automatic, and sent data can't be taken back.
 */
async function allowReading(path: string, { turn, allowed, declined }: ToolContext): Promise<void> {
  // The app refuses foreign paths without following their links.
  const target = turn.workplace.isForeign(path) ? path : await targetOf(path, turn);
  const file = [path, target].find(holdsSecrets);
  if (file === undefined || allowed.has(path) || allowed.has(file)) return;
  if (declined.has(file)) throw new Unable(DECLINED);
  const yes = 'Let it read the file';
  const question = `${turn.workplace.nameOf(file)} may contain passwords or keys. What the agent reads is sent to the server of its language model.`;
  const no = 'Keep it to myself';
  const answer = await turn.askWithin(question, [yes, no]);
  if (answer === null) throw new Unable('The user didn’t answer whether you may read it. Tell them.');
  if (answer !== yes) {
    declined.add(file);
    throw new Unable(answer === no ? DECLINED : `${DECLINED} They wrote: “${answer}”`);
  }
  allowed.add(file);
}

/**
 * Returns the absolute path for a path from the model. Blanks around it are ignored unless there is a file
 * with such a name, so that they can't hide the name of a secret file.
 */
async function pathOf(written: string, { turn: { workplace } }: ToolContext): Promise<string> {
  const exact = workplace.resolve(written);
  const trimmed = workplace.resolve(written.trim());
  if (exact === trimmed || workplace.isForeign(exact)) return trimmed;
  return lstat(exact).then(
    () => exact,
    () => trimmed,
  );
}

/** Returns the file that the app reads, since a link with a harmless name may lead to a secret file. */
async function targetOf(path: string, turn: Turn): Promise<string> {
  const target = (each: string) => realPathOf(each).catch(() => null);
  const found = (await target(path)) ?? (await findPath(turn, path)) ?? path;
  return (await target(found)) ?? found;
}

/** Shortens the result of `read_file` to whole lines that fit, and says which lines these are. */
function wholeLines(args: Fields, path: string, result: Seen, room: number): Seen {
  const text = result.output as TextWindow;
  // The tool also reads images, which have no lines.
  if (record(text)?.version === undefined) return result;
  const { version, total_lines, truncated } = text;
  const from = Math.max(0, Math.trunc(Number(args.all.offset) || 0));
  const { output, count } = fittingLines(text, from, room);
  const to = from + count;
  // The app only reads the beginning of a very long file.
  const lineCount = truncated && to >= total_lines ? Number.POSITIVE_INFINITY : total_lines;
  return { ...result, output, lines: { path, version, lineCount, from, to } };
}

/** Remembers that the run has written a file, and returns the result for the model. */
function noteWritten(path: string, { former }: WrittenFile, { written, deleted }: ToolContext): string {
  deleted.delete(path);
  // Later copies only contain what this run has written before.
  if (!written.has(path)) written.set(path, former ?? null);
  const undo = former ? `\nIf the user wants the former version back, copy it with a command: ${former}` : '';
  return `Written: ${path}${undo}`;
}

/**
 * Throws if replacing a file would remove text that the model doesn't know of, or most of its lines: models
 * often leave out what stays the same. The second call for the same file may remove lines.
 */
function refuseLoss(
  path: string,
  content: string,
  { version, lines, hasMore }: FormerFile,
  { seen, shortened }: ToolContext,
): void {
  const reasons: string[] = [];
  const unread = version === NO_FILE ? null : seen.reasonToRead(path, version);
  if (unread !== null) reasons.push(unread);
  const rest = lineCount(content);
  if (lines > 2 * rest && !shortened.has(path)) {
    shortened.add(path);
    reasons.push(
      `The file has ${lines} lines${hasMore ? ' or more' : ''}, and your text has ${rest}. To change a part, use edit_file. If the other lines are to be deleted, call write_file again.`,
    );
  }
  if (reasons.length > 0) throw new Unable(`Nothing was written. ${reasons.join(' ')}`);
}

const changingTools = (shell: string): Readonly<Record<string, ThinkingTool>> => ({
  write_file: {
    description:
      'Write a text file. Replaces the whole content of an existing file; to change a part, use edit_file.',
    parameters: objectSchema({ path: text('File'), text: text('Whole content of the file') }, 'path', 'text'),
    async run(args, context, { id }) {
      const { turn, seen } = context;
      const path = await pathOf(args.text('path'), context);
      refuseText(path);
      const content = args.text('text');
      const former = await formerFileAt(turn, path);
      refuseLoss(path, content, former, context);
      const written = await writeText(turn, path, content, former);
      if (!written) return DECLINED;
      if (written.version !== undefined) seen.addWritten(id, path, written.version);
      return noteWritten(path, written, context);
    },
  },
  edit_file: {
    description: 'Replace one passage of a text file.',
    parameters: objectSchema(
      {
        path: text('File'),
        old_text: text('Passage to replace, exactly as in the file'),
        new_text: text('Replacement'),
      },
      'path',
      'old_text',
      'new_text',
    ),
    async run(args, context, { id }) {
      const { turn, seen } = context;
      const path = await pathOf(args.text('path'), context);
      await allowReading(path, context);
      const [old, next] = [args.text('old_text'), args.text('new_text')];
      const written = await changeFile(turn, path, (content) => editOf(content, old, next));
      if (!written) return DECLINED;
      if (written.version !== undefined) seen.addEdited(id, path, written.version, written.before);
      return noteWritten(path, written, context);
    },
  },
  save_table: {
    description:
      'Write an Excel workbook (.xlsx) with one table. It can’t contain formulas: write their results. Write numbers as numbers, because Excel can’t calculate with texts such as "12.5".',
    parameters: objectSchema(
      {
        path: text('File that ends in .xlsx'),
        rows: listed(listed({ anyOf: [{ type: 'string' }, { type: 'number' }] }), {
          description: 'The first row contains the headings',
        }),
      },
      'path',
      'rows',
    ),
    async run(args, context) {
      const { turn } = context;
      const path = await pathOf(args.text('path'), context);
      const rows = args.list('rows');
      // Checked before the user is asked, although the app checks it again.
      if (!/\.xlsx$/i.test(path)) throw new Unable('The path must end in .xlsx.');
      if (!rows.every(Array.isArray)) throw new Unable('“rows” must be a list of lists of cells.');
      if (rows.flat().some(isFormula)) {
        throw new Unable('Formulas would be saved as plain text. Write their results instead.');
      }
      const shown = rows.map((row) => row.join(' | ')).join('\n');
      const former = await formerFileAt(turn, path, ownTables.get(path));
      if (!(await approveWriting(turn, path, shown, former))) return DECLINED;
      const given = { path, rows, ...(former.version !== NO_FILE && { replaces: former.version }) };
      const saved = await turn.use<SavedTable>('save_table', given, {
        purpose: 'write the table',
        detail: path,
      });
      ownTables.set(path, saved);
      const columns = textNumberColumns(rows);
      const hint =
        columns.length > 0
          ? `\nThese columns contain numbers as texts, which Excel can’t add up: ${columns.join(', ')}. Unless they are only names, save the table again with numbers.`
          : '';
      return noteWritten(path, saved, context) + hint;
    },
  },
  run_command: {
    description: `Run a command in the project folder, for what no other tool does. It runs in ${shell}, for at most 10 minutes. What it leaves running in the background ends with the app.`,
    parameters: objectSchema(
      {
        command: text('Command'),
        purpose: text(
          'What it does and changes, for a user who can’t read commands. Such as “Rename 24 photos by their date”, in the user’s language',
        ),
      },
      'command',
      'purpose',
    ),
    async run(args, { turn, written, deleted, replaced }, { room }) {
      const command = args.filledText('command');
      const purpose = args.filledText('purpose').slice(0, MAX_PURPOSE);
      if (!(await approveCommand(turn, command, purpose))) return DECLINED;
      const answer = await turn.shell(command, COMMAND_MS, 'run the command');
      const [, copies] = REPLACED.exec(answer.stderr) ?? [];
      if (copies) replaced.add(copies);
      for (const path of written.keys()) {
        await lstat(path).then(
          () => deleted.delete(path),
          () => deleted.add(path),
        );
      }
      return commandReport(answer, turn.isStopped, room);
    },
  },
});

const PARTLY_DONE = 'It may have been carried out in part. Check what has been done before you repeat it.';

function outcomeOf(code: number | null, isStopped: boolean): string {
  if (code === null) return `Stopped after 10 minutes. ${PARTLY_DONE}`;
  return isStopped && code !== 0 ? `Stopped by the user. ${PARTLY_DONE}` : `Exit code ${code}`;
}

/** Puts the exit code and the errors first, since they say the most. Only the end of long texts is kept. */
function commandReport({ code, stdout, stderr }: ShellAnswer, isStopped: boolean, room: number): string {
  const end = (text: string, length: number) =>
    text.length > length ? `(the beginning is cut off) …${text.slice(text.length - length)}` : text;
  const outcome = outcomeOf(code, isStopped);
  const errors = stderr && `\nstderr:\n${end(stderr, Math.floor(room / 2))}`;
  const head = `${outcome}${errors}\nstdout:\n`;
  return head + end(stdout, Math.max(0, room - head.length - 40));
}

const askUser: ThinkingTool = {
  description: 'Ask the user something that only they can decide.',
  parameters: objectSchema(
    { question: text('Question, as plain text'), options: listed(text('Answer')) },
    'question',
  ),
  inTurn: true,
  async run(args, { turn }) {
    const options = args.all.options === undefined ? null : args.texts('options');
    const answer = await turn.askWithin(args.filledText('question'), options);
    return answer || 'The user didn’t answer. Continue without an answer, or say what you need to know.';
  },
};

/** Returns the tools of a run, keyed by the names that the model uses. */
export function toolsFor({ looksOnly, workplace }: Turn): ReadonlyMap<string, ThinkingTool> {
  const changes = Object.entries(changingTools(workplace.shell)).map(
    ([name, tool]): [string, ThinkingTool] => [name, { ...tool, inTurn: true, changes: true }],
  );
  return new Map([...looking, ['ask_user', askUser], ...(looksOnly ? [] : changes)]);
}
