import { lastingCommands } from '../../shared/plainRequests';
import type { RunStartFrame } from '../../shared/protocol/frames';
import type { CommandCatalog } from '../../shared/protocol/rest';
import { type PlainRequest, plainRequest } from './abilities/ability';
import { abilities } from './abilities/all';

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

/**
 * Returns the request in plain words: "/find-text oak" becomes "find text oak". Most commands apply to the rest
 * of their chat, so that "pine" alone then searches for "pine".
 */
export function requestInWords({ message, commands, attachments }: RunStartFrame): PlainRequest {
  const text = message.replace(/(?<!\S)\/([a-z-]+)(?!\S)/g, (word, id) =>
    isCommand(id) ? wordsOf(id) : word,
  );
  const active = lastingCommands(commands).filter(isCommand);
  // A command or a text for a file stays as it is, even if it ends with the path of an attached file.
  const isChange = abilities.some(
    (ability) => ability.changes && ability.understand(plainRequest(text, attachments)) !== null,
  );
  const texts = isChange ? [text] : [...new Set([withoutFiles(text, attachments), text])];
  const behindCommands = active.reverse().flatMap((id) => texts.map((each) => `${wordsOf(id)} ${each}`));
  const readings = [...texts, ...behindCommands].map((reading) => plainRequest(reading, attachments));
  const isUnderstood = (request: PlainRequest) =>
    abilities.some((ability) => ability.understand(request) !== null);
  return readings.find(isUnderstood) ?? plainRequest(text, attachments);
}

/** Matches words after which the name of a file belongs to the sentence, as in "find oak in notes.txt". */
const NEEDS_FILE =
  /(?:^|\s)(?:in|into|of|at|to|from|as|on|with|for|through|and|or|called|named|file|folder|model)$/i;

/**
 * Returns a message without the files at its beginning and end. The path of an attached file is in the text, at the
 * place where the user has put the file.
 */
function withoutFiles(message: string, attachments: RunStartFrame['attachments']): string {
  const paths = attachments.map(({ local_path }) => local_path).filter((path) => path !== '');
  let text = message.trim();
  for (let before = ''; before !== text; ) {
    before = text;
    for (const mention of paths.flatMap((path) => [`"${path}"`, path])) {
      if (text.startsWith(mention)) text = text.slice(mention.length).replace(/^[\s,:]+/, '');
      const sentence = text.replace(/[\s?!.]+$/, '');
      const rest = sentence.slice(0, -mention.length).trimEnd();
      if (sentence.endsWith(mention) && !NEEDS_FILE.test(rest)) text = rest;
    }
  }
  return text;
}
