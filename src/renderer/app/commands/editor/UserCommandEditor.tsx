import { type FormEvent, useId } from 'react';
import { flushSync } from 'react-dom';
import type { CommandCatalog } from '../../../../shared/protocol/rest';
import type { UserCommand } from '../../../../shared/records/commands';
import {
  attachFiles,
  USER_COMMAND_DESCRIPTION_LIMIT,
  USER_COMMAND_TITLE_LIMIT,
} from '../../../../shared/userCommands';
import { GlassInput } from '../../../kit/controls/Field';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { showWhole } from '../../../kit/showWhole';
import { CommandIconTile } from '../CommandIcon';
import { CommandFiles } from '../files/CommandFiles';
import { typeName, typeTitle } from './commandDraft';
import { DeleteCommandButton } from './DeleteCommandButton';
import { FormField } from './FormField';
import { IconChoice } from './IconChoice';
import { InstructionsField } from './InstructionsField';
import { NameField } from './NameField';
import { useCommandForm } from './useCommandForm';

export interface UserCommandEditorProps {
  /** The command to edit. If undefined, a new command is created. */
  readonly command?: UserCommand;
  readonly catalog: CommandCatalog | null;
  readonly missing: ReadonlySet<string>;
  readonly onClose: () => void;
}

export function UserCommandEditor({ command, catalog, missing, onClose }: UserCommandEditorProps) {
  const { draft, change, nameProblem, textProblem, error, isFull, saving, save, close, cancel } =
    useCommandForm(command, catalog, onClose);
  const id = useId();
  const heading = command ? `Edit /${command.id}` : 'New command';

  function submit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault();
    flushSync(() => void save());
    // The first invalid field may be scrolled out of view.
    event.currentTarget.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus();
  }

  return (
    <form
      ref={showWhole}
      aria-label={heading}
      className="my-3 scroll-my-3 flex flex-col gap-4 rounded-xl border bg-surface p-4"
      onSubmit={submit}
    >
      <header className="flex items-center gap-3">
        <CommandIconTile icon={draft.icon} />
        <h4 className="font-medium text-md">{heading}</h4>
      </header>
      <div className="grid grid-cols-2 gap-4">
        <FormField label="Title" htmlFor={`${id}-title`}>
          <GlassInput
            autoFocus
            id={`${id}-title`}
            data-command-instructions
            maxLength={USER_COMMAND_TITLE_LIMIT}
            placeholder="Door schedule"
            value={draft.title}
            onChange={(event) => change(typeTitle(draft, event.target.value))}
          />
        </FormField>
        <NameField
          id={`${id}-name`}
          value={draft.name}
          problem={nameProblem}
          onChange={(name) => change(typeName(draft, name))}
        />
      </div>
      <FormField label="Description" htmlFor={`${id}-description`} hint="One line, shown in the slash menu.">
        <GlassInput
          id={`${id}-description`}
          data-command-instructions
          maxLength={USER_COMMAND_DESCRIPTION_LIMIT}
          placeholder="List every door the way the office schedules them."
          aria-describedby={`${id}-description-hint`}
          value={draft.description}
          onChange={(event) => change({ ...draft, description: event.target.value })}
        />
      </FormField>
      <IconChoice value={draft.icon} onChange={(icon) => change({ ...draft, icon })} />
      <InstructionsField
        id={`${id}-text`}
        value={draft.text}
        problem={textProblem}
        onChange={(text) => change({ ...draft, text })}
      />
      <CommandFiles
        title={draft.title.trim() || 'your command'}
        listLabel="Files attached to this command"
        files={draft.files}
        missing={missing}
        onAdd={(more) => {
          // The fields may have changed while the file dialog was open.
          change((latest) => ({ ...latest, files: attachFiles(latest.files, more).files }));
          return attachFiles(draft.files, more).leftOut;
        }}
        onRemove={(path) =>
          change({ ...draft, files: draft.files.filter(({ local_path }) => local_path !== path) })
        }
      />
      {error && (
        <p role="alert" className="selectable text-danger">
          {error}
        </p>
      )}
      <footer className="flex items-center gap-2">
        {command && <DeleteCommandButton command={command} onDeleted={close} />}
        <span className="flex-1" />
        <GlassButton size="sm" onClick={cancel}>
          Cancel
        </GlassButton>
        <GlassButton size="sm" type="submit" variant="primary" busy={saving} disabled={isFull}>
          {command ? 'Save' : 'Create command'}
        </GlassButton>
      </footer>
    </form>
  );
}
