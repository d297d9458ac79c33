import { plainRequests } from '../../../shared/plainRequests';
import type { MessageAttachment } from '../../../shared/protocol/frames';
import { projectFiles } from '../findFile';
import { bullets } from '../markdown';
import { plain, withoutOpening } from '../Phrases';
import { type Turn, Unable } from '../Turn';

export interface PlainRequest {
  /** Text without polite words. See `plain`. */
  readonly text: string;
  /** Text with the polite words at its end, which may belong to what the user wants to have written. */
  readonly fullText: string;
  /** Paths of the attached files. */
  readonly files: readonly string[];
  readonly folders: readonly string[];
  /** Paths of the models whose elements are attached. */
  readonly models: readonly string[];
}

export interface Ability<Wish = unknown> {
  /** Id of the command for this ability. The ability also understands its words. */
  readonly id: string;
  /** Name of one of the app's icons for commands. */
  readonly icon: string;
  /** Whether the ability can change anything. */
  readonly changes?: boolean;
  /** Shortest form of the request. The agent understands it too. */
  readonly title: string;
  readonly example: string;
  /** Returns what the message asks of this ability, or null if it asks for something else. */
  understand(request: PlainRequest): Wish | null;
  /**
   * Says what is unclear about a request that asks for this ability but can't be understood as a whole, and gives
   * an example. Returns null for other requests.
   */
  explain?(request: PlainRequest): string | null;
  /** Carries out the request and describes the result in Markdown. */
  carryOut(wish: Wish, turn: Turn): Promise<string>;
}

export function plainRequest(message: string, attachments: readonly MessageAttachment[] = []): PlainRequest {
  const paths = (...kinds: readonly string[]) =>
    attachments.filter(({ kind }) => kinds.includes(kind)).map(({ local_path }) => local_path);
  const fullText = withoutOpening(message);
  return {
    text: plain(message),
    fullText,
    files: paths('file', 'image'),
    folders: paths('folder'),
    models: paths('elements'),
  };
}

/**
 * Carries out the request with the first ability that understands all of its words. If none does, says what is
 * unclear.
 */
export async function respond(
  abilities: readonly Ability[],
  request: PlainRequest,
  turn: Turn,
): Promise<string> {
  for (const ability of abilities) {
    const wish = ability.understand(request);
    if (wish === null) continue;
    await turn.think(`The request is: ${ability.title.toLowerCase()}.`);
    if (ability.changes && turn.looksOnly) {
      throw new Unable('I only look in this mode. Choose “Work” below the message box, and I’ll do it.');
    }
    return ability.carryOut(wish, turn);
  }
  turn.misunderstand();
  for (const ability of abilities) {
    const explanation = ability.explain?.(request);
    if (explanation) return explanation;
  }
  const examples = plainRequests([...turn.workplace.openFiles, ...(await projectFiles(turn, ''))]);
  return [
    'I don’t understand that. You can ask me, for example:',
    bullets(examples),
    'I work without a language model. To connect one, set `DOLVA_MODEL_ADDRESS` and `DOLVA_MODEL` before you start Dolva. The README explains how.',
  ].join('\n\n');
}
