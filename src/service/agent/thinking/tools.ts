import { realpath } from 'node:fs/promises';
import { binaryKindOf } from '../../../shared/binaryFiles';
import type { TextWindow } from '../../../shared/records/fileTools';
import {
  LOOKING_TOOLS,
  listed,
  objectSchema,
  type ToolDescription,
  text,
} from '../../../shared/records/lookingTools';
import type { Fields } from '../../http/Fields';
import { approveCommand, approveWriting } from '../consent';
import { addedLines } from '../diff';
import { offerIndex } from '../offerIndex';
import type { ShellAnswer } from '../outcomes';
import { type Turn, Unable } from '../Turn';
import { holdsSecrets } from './secrets';
import { type Seen, seenOutcome } from './seen';

/** State that the tools of one run share. */
export interface ToolContext {
  readonly turn: Turn;
  /** Files with secrets that the user allows the model to read. */
  readonly allowed: Set<string>;
  /** Files that the run has written. */
  readonly written: Set<string>;
  /** Set once the run has offered to index the project's models. Rejects if the user doesn't want that. */
  indexed: Promise<void> | null;
}

export interface ThinkingTool extends ToolDescription {
  /** The tool changes something or asks the user, so its calls run one after another. */
  readonly inTurn?: true;
  readonly changes?: true;
  /**
   * Returns the result for the model. If it throws `Unable`, the model gets the message instead. Results
   * longer than `room` characters are cut off.
   */
  run(args: Fields, context: ToolContext, room: number): Promise<string | Seen>;
}

const DECLINED = 'The user declined. Don’t try to do it another way.';
const COMMAND_MS = 10 * 60_000;
const MAX_FILE_LENGTH = 20_000;

const looking = Object.entries(LOOKING_TOOLS).map(([name, description]): [string, ThinkingTool] => [
  name,
  {
    ...description,
    async run(args, context) {
      const given: Record<string, unknown> = { ...args.all };
      // The index tools also accept part of a model's name, which isn't a path.
      for (const field of name === 'look_at_model' ? ['model'] : ['path', 'root']) {
        if (given[field] === undefined) continue;
        const path = context.turn.workplace.resolve(args.text(field));
        await allowReading(path, context);
        given[field] = path;
      }
      if (name === 'read_file') refuseBinary(String(given.path));
      const look = async () => {
        const outcome = await context.turn.perform('function', { name, arguments: given }, seenOutcome);
        if ('failure' in outcome) throw new Unable(outcome.failure);
        return outcome.answer;
      };
      const seen = await look();
      if (seen.indexing !== 'off') return seen;
      context.indexed ??= offerIndex(context.turn);
      await context.indexed;
      return look();
    },
  },
]);

/** Throws if a file can't be read as text. A small PDF would come as its source code. */
function refuseBinary(path: string): void {
  const kind = binaryKindOf(path);
  if (kind === null || kind === 'pictures') return;
  throw new Unable(`${kind} can’t be read as text. look_at_model shows PDF files, models and drawings.`);
}

/** Throws if a file can't hold plain text, before the user is asked whether it may be written. */
function refuseText(path: string): void {
  const kind = binaryKindOf(path);
  if (kind === null) return;
  throw new Unable(
    `${kind} don’t contain plain text, so nothing was written. save_table writes Excel files.`,
  );
}

/**
 * Throws unless the user allows the model's server to receive the file. Asks a question, because approvals
 * may be automatic, and sent data can't be taken back.
 */
async function allowReading(path: string, { turn, allowed }: ToolContext): Promise<void> {
  const file = [path, await targetOf(path)].find(holdsSecrets);
  if (file === undefined || allowed.has(path) || allowed.has(file)) return;
  const yes = 'Let it read the file';
  const question = `${file} may contain passwords or keys. What the agent reads is sent to the server of its language model.`;
  if ((await turn.askWithin(question, [yes, 'Keep it to myself'])) !== yes) throw new Unable(DECLINED);
  allowed.add(file);
}

/** Resolves links, since a link with a harmless name may lead to a secret file. */
const targetOf = (path: string): Promise<string> => realpath(path).catch(() => path);

const changingTools = (shell: string): Readonly<Record<string, ThinkingTool>> => ({
  write_file: {
    description: 'Write a text file. Replaces the whole content of an existing file.',
    parameters: objectSchema({ path: text('File'), text: text('Whole content of the file') }, 'path', 'text'),
    async run(args, { turn, written }) {
      const path = turn.workplace.resolve(args.filledText('path'));
      refuseText(path);
      const content = args.text('text');
      if (!(await approveWriting(turn, path, content))) return DECLINED;
      await turn.patch({ type: 'create_file', path, diff: addedLines(content) }, 'write the file');
      written.add(path);
      return `Written: ${path}`;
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
    async run(args, { turn, written }) {
      const path = turn.workplace.resolve(args.filledText('path'));
      const about = { purpose: 'read the file', detail: path };
      const file = await turn.use<TextWindow>('read_file', { path, limit: MAX_FILE_LENGTH }, about);
      if (file.truncated) throw new Unable('The file is too long to be edited.');
      const diff = editOf(file.content, args.text('old_text'), args.text('new_text'));
      if (!(await turn.approve('write_file', `Change ${path}:\n\n${diff}`))) return DECLINED;
      await turn.patch({ type: 'update_file', path, diff: `@@\n${diff}` }, 'change the file');
      written.add(path);
      return `Changed: ${path}`;
    },
  },
  save_table: {
    description: 'Write an Excel workbook (.xlsx) with one table.',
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
    async run(args, { turn, written }) {
      const path = turn.workplace.resolve(args.filledText('path'));
      const rows = args.list('rows');
      const shown = rows.map((row) => (Array.isArray(row) ? row.join('\t') : String(row))).join('\n');
      if (!(await approveWriting(turn, path, shown))) return DECLINED;
      await turn.use('save_table', { path, rows }, { purpose: 'write the table', detail: path });
      written.add(path);
      return `Written: ${path}`;
    },
  },
  run_command: {
    description: `Run a command in the project folder. It runs in ${shell}.`,
    parameters: objectSchema({ command: text('Command') }, 'command'),
    async run(args, { turn }, room) {
      const command = args.filledText('command');
      if (!(await approveCommand(turn, command))) return DECLINED;
      return commandReport(await turn.shell(command, COMMAND_MS, 'run the command'), room);
    },
  },
});

/** Puts the exit code and the errors first, since they say the most. Only the end of long texts is kept. */
function commandReport({ code, stdout, stderr }: ShellAnswer, room: number): string {
  const end = (text: string, length: number) =>
    text.length > length ? `(the beginning is cut off) …${text.slice(text.length - length)}` : text;
  const outcome = code === null ? 'Stopped after 10 minutes' : `Exit code ${code}`;
  const errors = stderr && `\nstderr:\n${end(stderr, Math.floor(room / 2))}`;
  const head = `${outcome}${errors}\nstdout:\n`;
  return head + end(stdout, Math.max(0, room - head.length - 40));
}

const askUser: ThinkingTool = {
  description: 'Ask the user something that only they can decide.',
  parameters: objectSchema({ question: text('Question'), options: listed(text('Answer')) }, 'question'),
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

/** Returns the removed and the added lines as a diff. Throws unless the old text occurs exactly once. */
function editOf(content: string, old: string, next: string): string {
  const at = content.indexOf(old);
  if (old === '' || at < 0) throw new Unable('The old text isn’t in the file. Read it again.');
  if (content.includes(old, at + 1)) {
    throw new Unable('The old text occurs several times. Include more of the text around it.');
  }
  const end = at + old.length;
  const before = content.slice(0, at).split('\n').at(-1) ?? '';
  const [after = ''] = content.slice(end).split('\n');
  return `-${`${before}${old}${after}`.replaceAll('\n', '\n-')}\n${addedLines(`${before}${next}${after}`)}`;
}
