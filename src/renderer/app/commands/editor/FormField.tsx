import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';

export interface FormFieldProps {
  readonly label: string;
  readonly htmlFor: string;
  readonly hint?: ReactNode;
  /** Whether the hint describes an error. */
  readonly error?: boolean;
  readonly children: ReactNode;
}

/** Form field with a label. The id of the hint is `htmlFor` plus "-hint", for use in `aria-describedby`. */
export function FormField({ label, htmlFor, hint, error = false, children }: FormFieldProps) {
  return (
    <div>
      <label htmlFor={htmlFor} className="mb-1 block font-medium text-sm">
        {label}
      </label>
      {children}
      {hint && (
        <p id={`${htmlFor}-hint`} className={cn('mt-1 text-sm', error ? 'text-danger' : 'text-ink-3')}>
          {hint}
        </p>
      )}
    </div>
  );
}
