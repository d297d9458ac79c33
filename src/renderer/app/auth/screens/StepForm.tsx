import { CircleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { DolvaLogo } from '../../../kit/logo/logo';

interface StepFormProps {
  readonly prompt: ReactNode;
  readonly error: string | null;
  readonly onSubmit: () => void;
  readonly children: ReactNode;
}

/** Shared layout of all sign-in steps: the logo, the prompt, the fields and the error. */
export function StepForm({ prompt, error, onSubmit, children }: StepFormProps) {
  return (
    <form
      noValidate
      // All steps have the same height, so that the logo doesn't move. Only an error may exceed it.
      className="flex h-94 w-80 flex-col *:shrink-0"
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      <DolvaLogo layout="stack" markSize={40} draw loop className="self-center" />
      <p className="mt-8 mb-5 text-balance text-center text-ink-2 text-md">{prompt}</p>
      {children}
      {error && (
        <div
          role="alert"
          className="selectable mt-4 flex animate-fade-in gap-2 rounded-lg bg-danger-soft px-3 py-2.5 text-danger"
        >
          <CircleAlert aria-hidden className="mt-0.5 size-4 shrink-0" />
          <span>{error}</span>
        </div>
      )}
    </form>
  );
}
