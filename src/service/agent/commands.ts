import type { RunStartFrame } from '../../shared/protocol/frames';
import type { CommandCatalog } from '../../shared/protocol/rest';
import { type PlainRequest, plainRequest } from './abilities/ability';
import { abilities } from './abilities/all';
import { runCommand } from './abilities/runCommand';

/** Returns a command for each ability, or none if a language model is used, which doesn't need them. */
export function commandCatalog(thinks: boolean): CommandCatalog {
  if (thinks) return { categories: [] };
  const items = (changes: boolean) =>
    abilities
      .filter((ability) => Boolean(ability.changes) === changes)
      .map(({ id, title, example, icon }) => ({ id, title, icon, description: `In words: ${example}` }));
  return {
    categories: [
      { id: 'look', title: 'Look', items: items(false) },
      { id: 'change', title: 'Change', items: items(true) },
    ],
  };
}

const isCommand = (id: string) => abilities.some((ability) => ability.id === id);
const wordsOf = (id: string) => id.replaceAll('-', ' ');

/** This command only applies to its own message. Otherwise, the computer would run whatever is said next. */
const ONLY_ONCE = runCommand.id;

/**
 * Returns the request in plain words: "/find-text oak" becomes "find text oak". Most commands apply to the rest
 * of their chat, so that "pine" alone then searches for "pine".
 */
export function requestInWords({ message, commands, attachments }: RunStartFrame): PlainRequest {
  const text = message.replace(/(?<!\S)\/([a-z-]+)(?!\S)/g, (word, id) =>
    isCommand(id) ? wordsOf(id) : word,
  );
  const active = commands.filter((id) => isCommand(id) && id !== ONLY_ONCE);
  const behindCommands = active.map((id) => `${wordsOf(id)} ${text}`);
  const readings = [text, ...behindCommands.reverse()].map((reading) => plainRequest(reading, attachments));
  const isUnderstood = (request: PlainRequest) =>
    abilities.some((ability) => ability.understand(request) !== null);
  return readings.find(isUnderstood) ?? plainRequest(text, attachments);
}
