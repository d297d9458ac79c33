import { GlassInput } from '../../../kit/controls/Field';
import { FormField } from './FormField';

export interface EditorFieldProps {
  readonly id: string;
  readonly value: string;
  readonly problem: string | null;
  readonly onChange: (value: string) => void;
}

export function NameField({ id, value, problem, onChange }: EditorFieldProps) {
  return (
    <FormField label="Name" htmlFor={id} hint={problem} error>
      <div className="relative">
        <span aria-hidden="true" className="absolute inset-y-0 left-2.5 flex items-center text-ink-3">
          /
        </span>
        <GlassInput
          id={id}
          data-command-instructions
          className="pl-5"
          maxLength={40}
          spellCheck={false}
          placeholder="door-schedule"
          aria-invalid={problem !== null}
          aria-describedby={`${id}-hint`}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      </div>
    </FormField>
  );
}
