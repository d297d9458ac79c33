import type { ReactNode } from 'react';
import { cn } from '../../../kit/cn';

export interface FormFieldProps {
  readonly label: string;
  readonly htmlFor: string;
  readonly hint?: ReactNode;
  /** The hint says what is wrong. */
  readonly error?: boolean;
  readonly children: ReactNode;
}

/** A field under its label. The hint has the id of the field and "-hint", for `aria-describedby`. */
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
