import { parsedJson } from '../../../shared/parsedJson';
import type { MessageAttachment } from '../../../shared/protocol/frames';
import { record } from '../../../shared/read';
import { ServiceFailure } from '../../failure';
import { Fields } from '../../http/Fields';
import { type Turn, Unable } from '../Turn';
import type { Conversation } from './Conversation';
import { ModelFailure } from './ModelFailure';
import { cutResult, type WrittenCall } from './messages';
import { type ModelSettings, withoutKey } from './modelSettings';
import { SeenLines } from './SeenLines';
import { formatForModel } from './seen';
import { DECLINED, type ThinkingTool, type ToolContext, toolsFor } from './tools';

/**
 * Number of equal calls with equal results after which the model is told so, counting only those whose results
 * it still sees.
 */
const OFTEN = 2;
const TOO_OFTEN = 5;
/** Maximum number of equal calls with equal results, whether the model still sees their results or not. */
const MAX_EQUAL_CALLS = 20;
const INDEX_PAUSE_MS = 15_000;
/** Marks with which models begin a tool call, at the beginning of a line. */
const CALL_MARK = /^\s*(?:<tool_call>|<function=|\[TOOL_CALLS\])/m;

interface Repetition {
  /** Ids of the calls in the conversation. */
  readonly ids: readonly string[];
  /** Result of them all. Undefined for tools that change something or ask the user. */
  readonly result?: string;
  /** Reason why the last call of a tool that changes something failed. */
  readonly failure?: string;
}

/** Carries out the model's tool calls and adds their results to the conversation. */
export class Toolbox {
  readonly #tools;
  readonly #context: ToolContext;
  /** Equal calls made since the last change, keyed by tool and arguments. */
  readonly #made = new Map<string, Repetition>();
  /** Calls that found an index still being built. A repeated call waits before it asks again. */
  readonly #waiting = new Set<string>();
  /** Ids of the calls that have no result yet. */
  readonly #open = new Set<string>();
  /** Number of approvals when the last call began. */
  #approvals = 0;

  constructor(
    readonly conversation: Conversation,
    readonly settings: ModelSettings,
    turn: Turn,
    attachments: readonly MessageAttachment[],
  ) {
    this.#tools = toolsFor(turn);
    const allowed = new Set(attachments.map(({ local_path }) => local_path));
    this.#context = {
      turn,
      allowed,
      declined: new Set(),
      written: new Map(),
      deleted: new Set(),
      seen: new SeenLines((callId) => conversation.isUncut(callId)),
      replaced: new Set(),
      shortened: new Set(),
      indexed: null,
    };
  }

  /** Tool descriptions in the form that model servers take. */
  get descriptions(): readonly object[] {
    return [...this.#tools].map(([name, { description, parameters }]) => ({
      type: 'function',
      function: { name, description, parameters },
    }));
  }

  /**
   * Whether a text contains a tool call that the server should have recognized. Each family of models has its own
   * notation, but most have the name of the tool followed by a bracket or, in JSON, by a comma.
   */
  isWrittenCall(text: string): boolean {
    const names = [...this.#tools.keys()].join('|');
    const call = new RegExp(`\\b(?:${names})(?:\\(|["']?\\s*[[{<>]|["']\\s*[,}])`);
    return call.test(text) || CALL_MARK.test(text);
  }

  /** The files that the run has written, and the copies of their former versions. */
  get changes(): Pick<ToolContext, 'written' | 'deleted' | 'replaced'> {
    return this.#context;
  }

  /**
   * Carries out the calls of one reply. `isCutOff` is whether the length limit ended the reply, perhaps
   * inside the last call.
   */
  async carryOut(calls: readonly WrittenCall[], isCutOff: boolean): Promise<void> {
    const room = this.conversation.roomFor(calls.length);
    for (const { id } of calls) this.#open.add(id);
    const answer = async (call: WrittenCall) => {
      this.#approvals = this.#context.turn.approvals;
      const isCut = isCutOff && call === calls.at(-1) && !isJson(call);
      const answered = this.#isDoubled(call, calls) ? DOUBLED : isCut ? CUT_OFF : this.#answerTo(call, room);
      const result = withoutKey(await answered, this.settings);
      const content = cutResult(
        result,
        room,
        call.function.name,
        'request less at once, or search for what you need',
      );
      this.conversation.add({ role: 'tool', tool_call_id: call.id, content });
      this.#open.delete(call.id);
    };
    if (!calls.some((call) => this.#tools.get(call.function.name)?.inTurn)) {
      await Promise.all(calls.map(answer));
      return;
    }
    for (const call of calls) await answer(call);
  }

  /** Whether an earlier call of the same reply changes the same or asks the same. */
  #isDoubled(call: WrittenCall, calls: readonly WrittenCall[]): boolean {
    const { name, arguments: written } = call.function;
    const first = calls.find((each) => each.function.name === name && each.function.arguments === written);
    return first !== call && this.#tools.get(name)?.inTurn === true;
  }

  /**
   * Tells the model which calls weren't carried out, because the run ends before the user has approved them.
   * Without a result, a call counts as one that may have been carried out.
   */
  noteEnd(): void {
    const ids = [...this.#open];
    const hasBegun = this.#context.turn.approvals > this.#approvals;
    for (const id of hasBegun ? ids.slice(1) : ids) {
      this.conversation.add({ role: 'tool', tool_call_id: id, content: NOT_CARRIED_OUT });
    }
  }

  async #answerTo(
    { id, function: { name, arguments: written } }: WrittenCall,
    room: number,
  ): Promise<string> {
    const tool = this.#tools.get(name);
    if (!tool) return `There is no tool “${name}”. The tools are: ${[...this.#tools.keys()].join(', ')}.`;
    const call = `${name} ${written}`;
    // Such a call is refused before it runs. Otherwise, the user would get the same question again and again.
    if (tool.inTurn && this.#isRepeated(name, call, id)) return REPEATED;
    if (this.#waiting.delete(call)) await this.#context.turn.pause(INDEX_PAUSE_MS);
    try {
      const args = Fields.of(withLists(tool.parameters, argumentsIn(written).all));
      refuseWrongArguments(tool, args);
      const result = await tool.run(args, this.#context, { id, room });
      if (tool.changes && result !== DECLINED) this.#made.clear();
      if (typeof result === 'string') return result;
      const { output, pictures, indexing, lines } = result;
      if (indexing === 'under way') {
        this.#made.delete(call);
        this.#waiting.add(call);
      } else if (pictures.length > 0) {
        // The model sees each picture only once, so it may look again. Without the id, the result counts as one that
        // the model no longer sees.
        this.#isRepeated(name, call, '', JSON.stringify(pictures));
      } else if (this.#isRepeated(name, call, id, JSON.stringify(output))) {
        return REPEATED;
      }
      if (lines) this.#context.seen.addRead(id, lines);
      this.conversation.show(call, pictures);
      return formatForModel(output);
    } catch (error) {
      // The model can correct its call, or tell the user.
      if (!(error instanceof Unable || error instanceof ServiceFailure)) throw error;
      if (!tool.inTurn && this.#isRepeated(name, call, id, error.message)) return REPEATED;
      // If the call fails for another reason than before, the model has made progress. For example, it has read
      // more of the file that it wants to replace.
      if (tool.inTurn && this.#made.get(call)?.failure !== error.message) {
        this.#made.set(call, { ids: [id], failure: error.message });
      }
      return `It failed: ${error.message}`;
    }
  }

  /**
   * Counts a call, and returns whether the model has made it too often. A call whose result has changed starts
   * a new count, so that the model can wait for something. Throws if the model doesn't stop.
   */
  #isRepeated(tool: string, call: string, id: string, result?: string): boolean {
    const last = this.#made.get(call);
    const ids = last && last.result === result ? last.ids : [];
    this.#made.set(call, { ids: [...ids, id], result, failure: last?.failure });
    const seen = ids.filter((each) => this.conversation.isUncut(each)).length;
    if (seen >= TOO_OFTEN || ids.length >= MAX_EQUAL_CALLS) {
      throw new ModelFailure(`The model repeated the same call of ${tool} endlessly, so I stopped it.`);
    }
    return seen >= OFTEN;
  }
}

const REPEATED = 'You have already made exactly this call, and nothing has changed since.';
const DOUBLED =
  'This wasn’t carried out, because your reply contains exactly the same call before it. If you mean it, call it again.';
const NOT_CARRIED_OUT = 'The run ended before this was carried out.';
const CUT_OFF =
  'This call was cut off, because your reply was too long. Write the file in parts: create it with write_file, and add to it with edit_file.';

function isJson({ function: { arguments: written } }: WrittenCall): boolean {
  return parsedJson(written) !== undefined;
}

/** Reads the arguments of a call. The error says what is wrong, since the conversation shows invalid ones as `{}`. */
function argumentsIn(written: string): Fields {
  // Some servers send no text or null if a call has no arguments.
  const json = written.trim() || 'null';
  try {
    return Fields.of(JSON.parse(json) ?? {});
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    throw new Unable(`The arguments are not valid JSON: ${error.message}`);
  }
}

/** Replaces lists that some models write as JSON texts, also within lists and objects. */
function withLists({ type, items, properties }: Readonly<Record<string, unknown>>, value: unknown): unknown {
  const parsed = type === 'array' && typeof value === 'string' ? parsedJson(value) : undefined;
  const known = Array.isArray(parsed) ? parsed : value;
  if (Array.isArray(known)) return known.map((item) => withLists(record(items) ?? {}, item));
  const fields = record(known);
  const schemas = record(properties);
  if (!fields || !schemas) return known;
  return Object.fromEntries(
    Object.entries(fields).map(([name, inner]) => [name, withLists(record(schemas[name]) ?? {}, inner)]),
  );
}

/**
 * Throws if a required argument is missing or the tool doesn't have an argument. Otherwise, some tools would do
 * something else: a command meant for another folder would run in the project folder.
 */
function refuseWrongArguments({ parameters, changes }: ThinkingTool, { all }: Fields): void {
  // Written text may be empty. An empty path means the project folder.
  const mayBeEmpty = (name: string) => changes || name === 'path' || name === 'root';
  const missing = parameters.required.filter((name) => (mayBeEmpty(name) ? all[name] == null : !all[name]));
  const names = Object.keys(parameters.properties).join(', ');
  const faults = [
    ...unknownArguments(parameters, all),
    ...(missing.length > 0 ? [`${missing.join(', ')} is missing. The arguments are: ${names}.`] : []),
  ];
  if (faults.length > 0) throw new Unable(faults.join(' '));
}

const EXPLANATION = /^(?:description|explanation|purpose|reason)$/;

/** Returns a sentence about each argument that the schema doesn't have, also within lists and objects. */
function unknownArguments(
  { items, properties }: Readonly<Record<string, unknown>>,
  value: unknown,
): string[] {
  if (Array.isArray(value)) return value.flatMap((item) => unknownArguments(record(items) ?? {}, item));
  const known = record(properties);
  if (!known) return [];
  return Object.entries(record(value) ?? {}).flatMap(([name, inner]) => {
    if (Object.hasOwn(known, name)) return unknownArguments(record(known[name]) ?? {}, inner);
    // Some models fill in arguments that they don't need, or explain their calls.
    if (!inner || EXPLANATION.test(name)) return [];
    return [`There is no “${name}” here, only: ${Object.keys(known).join(', ') || 'nothing'}.`];
  });
}
