import { useEffect, useRef } from 'react';
import type { CommandNote } from '../../../../shared/protocol/frames';
import type { CommandItem } from '../../../../shared/protocol/rest';
import { GlassTextarea } from '../../../kit/controls/Field';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { showWhole } from '../../../kit/showWhole';
import { COMMAND_NOTE_TEXT_LIMIT } from '../../settings/commandNotes';
import { UiSettingsStore } from '../../settings/UiSettingsStore';
import { CommandFiles } from '../files/CommandFiles';
import { TextCounter } from '../TextCounter';
import { useNoteText } from './useNoteText';

export interface NoteEditorProps {
  readonly command: CommandItem;
  readonly note: CommandNote | undefined;
  readonly missing: ReadonlySet<string>;
  readonly onDone: () => void;
}

/** Edits the user's own instructions and files for a built-in command. Changes are saved while typing. */
export function NoteEditor({ command: { id, title }, note, missing, onDone }: NoteEditorProps) {
  const stored = note?.text ?? '';
  const { text, edit, save } = useNoteText(id, stored);
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    // Focusing a field places the caret before its text, but the user continues at the end.
    const end = field.current?.value.length ?? 0;
    field.current?.focus();
    field.current?.setSelectionRange(end, end);
  }, []);
  const { addCommandFiles, removeCommandFile } = UiSettingsStore.getState();
  const isEmpty = text.trim() === '';

  function clear() {
    edit('');
    field.current?.focus();
    offerUndo(`Cleared your instructions for ${title}`, () => restore(text));
  }

  /** Also works after the editor was closed. */
  function restore(cleared: string) {
    save();
    const newer = UiSettingsStore.getState().commandNotes[id]?.text;
    edit(cleared);
    save();
    if (newer) offerUndo(`Replaced your new instructions for ${title}`, () => restore(newer));
  }

  return (
    <div ref={showWhole} className="mt-3 flex scroll-mb-6 flex-col gap-4">
      <div>
        <GlassTextarea
          ref={field}
          data-command-instructions
          aria-label={`Your instructions for ${title}`}
          placeholder={`What should Dolva always do when ${title} is on? For example: the template, standards or naming your office uses.`}
          rows={5}
          maxLength={COMMAND_NOTE_TEXT_LIMIT}
          value={text}
          onChange={(event) => edit(event.target.value)}
          onBlur={save}
          onKeyDown={(event) => event.key === 'Escape' && onDone()}
        />
        <div className="mt-1 flex h-7 items-center gap-3 text-ink-3 text-sm">
          <span role="status" className="flex-1">
            {isEmpty ? 'No instructions yet.' : text === stored ? 'Saved on this computer.' : 'Saving…'}
          </span>
          <TextCounter text={text} limit={COMMAND_NOTE_TEXT_LIMIT} />
          {text && (
            <GlassButton size="xs" variant="ghost" onClick={clear}>
              Clear
            </GlassButton>
          )}
        </div>
      </div>
      <CommandFiles
        title={title}
        listLabel={`Files attached to ${title}`}
        files={note?.files ?? []}
        missing={missing}
        onAdd={(files) => addCommandFiles(id, files)}
        onRemove={(path) => removeCommandFile(id, path)}
      />
    </div>
  );
}
