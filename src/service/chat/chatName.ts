import type { ChatMessage } from '../../shared/protocol/frames';

const MAX_LENGTH = 48;

/** Returns the name for a chat, made from its first message. */
export function chatNameFor({ content, attachments }: ChatMessage): string {
  let words = content;
  // The text contains the full paths of mentioned files, which are replaced with their names.
  for (const { local_path, name } of attachments) {
    words = words.replaceAll(`"${local_path}"`, name).replaceAll(local_path, name);
  }
  words = words.replace(/(?<!\S)\/([a-z\d-]+)(?!\S)/g, (_, command) => command.replaceAll('-', ' '));
  const text = words.replace(/\s+/g, ' ').trim() || (attachments[0]?.name ?? 'Chat');
  const name = text.charAt(0).toUpperCase() + text.slice(1);
  if (name.length <= MAX_LENGTH) return name;
  const cut = name.slice(0, MAX_LENGTH);
  const lastWord = cut.lastIndexOf(' ');
  return `${cut.slice(0, lastWord > MAX_LENGTH / 2 ? lastWord : MAX_LENGTH)}…`;
}
