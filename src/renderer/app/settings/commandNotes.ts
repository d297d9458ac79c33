import { isRecord } from '../../../shared/isRecord';
import type { CommandNote } from '../../../shared/protocol/frames';
import { readCommandFiles } from '../../../shared/userCommands';

export const COMMAND_NOTE_TEXT_LIMIT = 4_000;

/** Instructions and files that the user added to built-in commands, keyed by command id. */
export type CommandNotes = Readonly<Record<string, CommandNote>>;

const EMPTY: CommandNote = { text: '', files: [] };

/** Applies an edit to one note. Removes the note if it is empty afterwards. */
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

/** Validates the notes from the settings. Skips invalid entries. */
export function readNotes(stored: unknown): CommandNotes {
  if (!isRecord(stored)) return {};
  const notes: Record<string, CommandNote> = {};
  for (const [id, note] of Object.entries(stored)) {
    if (!isRecord(note)) continue;
    const text = typeof note.text === 'string' ? noteText(note.text) : '';
    const files = readCommandFiles(note.files);
    if (text !== '' || files.length > 0) notes[id] = { text, files };
  }
  return notes;
}
