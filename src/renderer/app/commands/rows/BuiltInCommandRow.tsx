import { useId, useRef } from 'react';
import type { CommandNote } from '../../../../shared/protocol/frames';
import type { CommandItem } from '../../../../shared/protocol/rest';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { StatusPill } from '../../../kit/controls/settings';
import { focusAfter } from '../../../kit/focusAfter';
import { CommandEntry, countFiles } from './CommandEntry';
import { NoteEditor } from './NoteEditor';

export interface BuiltInCommandRowProps {
  readonly command: CommandItem;
  readonly note: CommandNote | undefined;
  readonly missing: ReadonlySet<string>;
  readonly expanded: boolean;
  readonly onToggle: () => void;
}

export function BuiltInCommandRow({ command, note, missing, expanded, onToggle }: BuiltInCommandRowProps) {
  const { text = '', files = [] } = note ?? {};
  const editorId = useId();
  const toggle = useRef<HTMLButtonElement>(null);
  return (
    <CommandEntry
      command={command}
      text={expanded ? '' : text}
      files={expanded ? [] : files}
      missing={missing}
      filesText={files.map(({ name }) => name).join(', ')}
      control={
        <>
          {note && <StatusPill ok>{commandNoteSummary(text !== '', files.length)}</StatusPill>}
          <GlassButton
            ref={toggle}
            size="xs"
            aria-expanded={expanded}
            aria-controls={editorId}
            onClick={onToggle}
          >
            {expanded ? 'Done' : note ? 'Edit' : 'Add instructions'}
          </GlassButton>
        </>
      }
    >
      <div id={editorId}>
        {expanded && (
          <NoteEditor
            command={command}
            note={note}
            missing={missing}
            onDone={() => focusAfter(onToggle, toggle)}
          />
        )}
      </div>
    </CommandEntry>
  );
}

function commandNoteSummary(hasText: boolean, fileCount: number): string {
  if (fileCount === 0) return 'Instructions added';
  return `${hasText ? 'Instructions · ' : ''}${countFiles(fileCount)}`;
}
