import type { MessageAttachment } from '../../../../shared/protocol/frames';
import type { CommandItem } from '../../../../shared/protocol/rest';
import { COMMAND_IN_TEXT } from '../../../app/commands/commandNames';
import { isFileAttachment } from '../../client/session/composer/attachments';
import { findMention } from '../../client/session/composer/movedFiles';

/** The part of an attachment that is needed to find it in a text. */
export type NamedFile = Pick<MessageAttachment, 'local_path'>;

type TextOrFile<File> =
  { readonly kind: 'text'; readonly text: string } | { readonly kind: 'file'; readonly file: File };

export type TextPiece<File extends NamedFile = MessageAttachment> =
  TextOrFile<File> | { readonly kind: 'command'; readonly command: CommandItem };

type FindCommand = (id: string) => CommandItem | null;

interface Place<File> {
  readonly from: number;
  readonly to: number;
  readonly file: File;
}

function splitFileMentions<File extends NamedFile>(
  text: string,
  files: readonly File[],
): readonly TextOrFile<File>[] {
  const places: Place<File>[] = [];
  for (const file of files) {
    const place = findMention(text, file.local_path);
    if (!place || places.some((taken) => place.from < taken.to && taken.from < place.to)) continue;
    places.push({ ...place, file });
  }
  places.sort((a, b) => a.from - b.from);

  const pieces: TextOrFile<File>[] = [];
  let at = 0;
  for (const { from, to, file } of places) {
    pieces.push({ kind: 'text', text: text.slice(at, from) }, { kind: 'file', file });
    at = to;
  }
  pieces.push({ kind: 'text', text: text.slice(at) });
  return pieces.filter((piece) => piece.kind !== 'text' || piece.text !== '');
}

/** Splits a text at the slash commands that it contains. */
function splitCommandMentions<File extends NamedFile>(
  text: string,
  findCommand: FindCommand,
): readonly TextPiece<File>[] {
  const pieces: TextPiece<File>[] = [];
  let at = 0;
  for (const match of text.matchAll(COMMAND_IN_TEXT)) {
    const command = findCommand(match[1] ?? '');
    if (!command) continue;
    if (match.index > at) pieces.push({ kind: 'text', text: text.slice(at, match.index) });
    pieces.push({ kind: 'command', command });
    at = match.index + match[0].length;
  }
  if (at < text.length) pieces.push({ kind: 'text', text: text.slice(at) });
  return pieces;
}

/** Splits the text of a message at the files and commands that it mentions. */
export function splitMentions<File extends NamedFile>(
  text: string,
  files: readonly File[],
  findCommand: FindCommand,
): readonly TextPiece<File>[] {
  return splitFileMentions(text, files).flatMap((piece) =>
    piece.kind === 'text' ? splitCommandMentions<File>(piece.text, findCommand) : [piece],
  );
}

/** Returns the attached files that the text mentions. They are shown inside the text instead of above it. */
export function mentionedFiles(
  text: string,
  attachments: readonly MessageAttachment[],
): readonly MessageAttachment[] {
  return splitFileMentions(text, attachments.filter(isFileAttachment)).flatMap((piece) =>
    piece.kind === 'file' ? [piece.file] : [],
  );
}

/** Returns a text in which the paths of attached files are replaced by their names. */
export function withFileNames(
  text: string,
  attachments: readonly Pick<MessageAttachment, 'name' | 'local_path' | 'kind'>[],
): string {
  const pieces = splitFileMentions(text, attachments.filter(isFileAttachment));
  return pieces.map((piece) => (piece.kind === 'file' ? piece.file.name : piece.text)).join('');
}
