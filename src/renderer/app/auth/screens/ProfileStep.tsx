import { useState } from 'react';
import { GlassInput } from '../../../kit/controls/Field';
import { useFocusOnShow } from '../../../kit/useFocusOnShow';
import { AuthStore } from '../AuthStore';
import { StepButton } from './StepButton';
import { StepForm } from './StepForm';
import { useStep } from './useStep';

export function ProfileStep() {
  const [name, setName] = useState('');
  const { busy, error, setError, run } = useStep();
  const field = useFocusOnShow();

  const trimmed = name.trim();
  const submit = async () => {
    if (trimmed) await run(() => AuthStore.getState().completeProfile(trimmed));
    else setError('Please enter your full name');
  };

  return (
    <StepForm prompt="Enter your full name to continue." error={error} onSubmit={submit}>
      <GlassInput
        ref={field}
        name="name"
        autoComplete="name"
        aria-label="Full name"
        placeholder="Alex Morgan"
        className="h-10 px-3 text-md"
        value={name}
        disabled={busy}
        onChange={(event) => setName(event.target.value)}
      />
      <StepButton label="Continue" busyLabel="Saving..." busy={busy} ready={trimmed !== ''} />
    </StepForm>
  );
}
