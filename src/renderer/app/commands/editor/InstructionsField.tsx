import { USER_COMMAND_TEXT_LIMIT } from '../../../../shared/userCommands';
import { GlassTextarea } from '../../../kit/controls/Field';
import { TextCounter } from '../TextCounter';
import { FormField } from './FormField';
import type { EditorFieldProps } from './NameField';

export function InstructionsField({ id, value, problem, onChange }: EditorFieldProps) {
  return (
    <FormField
      label="Instructions"
      htmlFor={id}
      hint={
        <span className="flex gap-4">
          <span className="flex-1">{problem}</span>
          <TextCounter text={value} limit={USER_COMMAND_TEXT_LIMIT} />
        </span>
      }
      error={problem !== null}
    >
      <GlassTextarea
        id={id}
        data-command-instructions
        rows={8}
        maxLength={USER_COMMAND_TEXT_LIMIT}
        placeholder="What should Dolva do when this command is on? The steps, the standards and naming to keep, the files to use and what to deliver."
        aria-invalid={problem !== null}
        aria-describedby={`${id}-hint`}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </FormField>
  );
}
