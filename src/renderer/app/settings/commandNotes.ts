import { isRecord } from '../../../shared/isRecord';
import type { CommandNote } from '../../../shared/protocol/frames';
import type { CommandFile } from '../../../shared/records/commands';

export const COMMAND_NOTE_TEXT_LIMIT = 4_000;
export const COMMAND_NOTE_FILE_LIMIT = 20;

/** What the user added to built-in commands, by command id. */
export type CommandNotes = Readonly<Record<string, CommandNote>>;

const EMPTY: CommandNote = { text: '', files: [] };

/** Applies an edit to one note; a note that says nothing leaves the record. */
export function editNote(
  notes: CommandNotes,
  commandId: string,
  edit: (note: CommandNote) => CommandNote,
): CommandNotes {
  const { [commandId]: old = EMPTY, ...others } = notes;
  const note = edit(old);
  return note.text === '' && note.files.length === 0 ? others : { ...notes, [commandId]: note };
}

export function noteText(text: string): string {
  return text.trim() === '' ? '' : text.slice(0, COMMAND_NOTE_TEXT_LIMIT);
}

/** The files that a note does not have yet, each once. */
export function newFiles(
  note: CommandNote | undefined,
  files: readonly CommandFile[],
): readonly CommandFile[] {
  const known = new Set(note?.files.map((file) => file.local_path));
  return files.filter(({ local_path }) => !known.has(local_path) && known.add(local_path));
}

export function addFiles(note: CommandNote, files: readonly CommandFile[]): CommandNote {
  return { ...note, files: [...note.files, ...newFiles(note, files)].slice(0, COMMAND_NOTE_FILE_LIMIT) };
}

/** Checks what the settings hold, entry by entry. */
export function readNotes(stored: unknown): CommandNotes {
  if (!isRecord(stored)) return {};
  const notes: Record<string, CommandNote> = {};
  for (const [id, note] of Object.entries(stored)) {
    if (!isRecord(note)) continue;
    const text = typeof note.text === 'string' ? noteText(note.text) : '';
    const { files } = addFiles(EMPTY, Array.isArray(note.files) ? note.files.filter(isCommandFile) : []);
    if (text !== '' || files.length > 0) notes[id] = { text, files };
  }
  return notes;
}

function isCommandFile(value: unknown): value is CommandFile {
  return (
    isRecord(value) &&
    typeof value.name === 'string' &&
    typeof value.local_path === 'string' &&
    (typeof value.size === 'number' || value.size === null)
  );
}
