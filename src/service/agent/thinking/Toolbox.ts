import type { MessageAttachment } from '../../../shared/protocol/frames';
import { ServiceFailure } from '../../failure';
import { Fields } from '../../http/Fields';
import { type Turn, Unable } from '../Turn';
import type { Conversation } from './Conversation';
import { ModelFailure } from './ModelFailure';
import type { WrittenCall } from './messages';
import { type ModelSettings, withoutKey } from './modelSettings';
import { tellSeen } from './seen';
import { type Hands, toolsFor } from './tools';

const OFTEN = 2;
const TOO_OFTEN = 5;

/** Carries out what the model calls, and tells it what came of that. */
export class Toolbox {
  readonly #tools;
  readonly #hands: Hands;
  /** How often each call was made since something has changed. */
  readonly #made = new Map<string, number>();

  constructor(
    readonly conversation: Conversation,
    readonly settings: ModelSettings,
    turn: Turn,
    attachments: readonly MessageAttachment[],
  ) {
    this.#tools = toolsFor(turn);
    const allowed = new Set(attachments.map(({ local_path }) => local_path));
    this.#hands = { turn, allowed, written: new Set() };
  }

  /** As the model is told of them. */
  get descriptions(): readonly object[] {
    return [...this.#tools].map(([name, { description, parameters }]) => ({
      type: 'function',
      function: { name, description, parameters },
    }));
  }

  get written(): readonly string[] {
    return [...this.#hands.written];
  }

  async carryOut(calls: readonly WrittenCall[]): Promise<void> {
    const room = this.conversation.roomFor(calls.length);
    const answer = async (call: WrittenCall) => {
      const told = withoutKey(await this.#answerTo(call), this.settings);
      const content = told.length > room ? `${told.slice(0, room)}… (cut; ask for less at once)` : told;
      this.conversation.add({ role: 'tool', tool_call_id: call.id, content });
    };
    if (!calls.some((call) => this.#tools.get(call.function.name)?.inTurn)) {
      await Promise.all(calls.map(answer));
      return;
    }
    for (const call of calls) await answer(call);
  }

  async #answerTo({ function: { name, arguments: written } }: WrittenCall): Promise<string> {
    const tool = this.#tools.get(name);
    if (!tool) return `There is no tool “${name}”. There are: ${[...this.#tools.keys()].join(', ')}.`;
    const call = `${name} ${written}`;
    const times = (this.#made.get(call) ?? 0) + 1;
    this.#made.set(call, times);
    if (times > TOO_OFTEN) {
      throw new ModelFailure(`The model called ${name} in the same way over and over, so I stopped it.`);
    }
    if (times > OFTEN) return 'You have made this very call already, and nothing has changed since.';
    try {
      const result = await tool.run(Fields.parse(written), this.#hands);
      if (tool.changes) this.#made.clear();
      if (typeof result === 'string') return result;
      this.conversation.show(call, result.pictures);
      return tellSeen(result.output);
    } catch (error) {
      // What the model can mend, or has to tell.
      if (error instanceof Unable || error instanceof ServiceFailure) return `It failed: ${error.message}`;
      throw error;
    }
  }
}
