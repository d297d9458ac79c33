import { plainRequests } from '../../../shared/plainRequests';
import type { MessageAttachment } from '../../../shared/protocol/frames';
import { projectFiles } from '../findFile';
import { bullets } from '../markdown';
import { plain } from '../Phrases';
import { type Turn, Unable } from '../Turn';

export interface PlainRequest {
  /** Without politeness; see `plain`. */
  readonly text: string;
  /** Paths of what came with the message. */
  readonly files: readonly string[];
  readonly folders: readonly string[];
}

export interface Ability<Wish = unknown> {
  /** The command that calls it; its words are understood as well. */
  readonly id: string;
  /** One of the app's icons for commands. */
  readonly icon: string;
  /** It does more than look. */
  readonly changes?: boolean;
  /** The request in its shortest form, which the agent understands as well. */
  readonly title: string;
  readonly example: string;
  /** What the message asks of this ability; null when it asks for something else. */
  understand(request: PlainRequest): Wish | null;
  /** Does it and says in Markdown what came of it. */
  carryOut(wish: Wish, turn: Turn): Promise<string>;
}

export function plainRequest(message: string, attachments: readonly MessageAttachment[] = []): PlainRequest {
  const paths = (...kinds: readonly string[]) =>
    attachments.filter(({ kind }) => kinds.includes(kind)).map(({ local_path }) => local_path);
  return { text: plain(message), files: paths('file', 'image'), folders: paths('folder') };
}

/** Has the first ability that understands the request carry it out. */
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
      throw new Unable('I only look in this mode. Choose “Work” under your message, and I’ll do it.');
    }
    return ability.carryOut(wish, turn);
  }
  const examples = plainRequests([...turn.place.openFiles, ...(await projectFiles(turn, 'files'))]);
  return [
    'I don’t understand that. You can ask me, for example:',
    bullets(examples),
    'I work without a language model. To connect one, set `DOLVA_MODEL_ADDRESS` and `DOLVA_MODEL` before you start Dolva. The README explains how.',
  ].join('\n\n');
}
