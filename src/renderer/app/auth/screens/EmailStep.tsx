import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { GlassInput } from '../../../kit/controls/Field';
import { useFocusOnShow } from '../../../kit/useFocusOnShow';
import { AuthStore } from '../AuthStore';
import { StepButton } from './StepButton';
import { StepForm } from './StepForm';
import { useStep } from './useStep';

export function EmailStep() {
  const pendingEmail = useStore(AuthStore, (state) => state.pendingEmail);
  const blockedMessage = useStore(AuthStore, (state) => state.blockedMessage);
  const envError = useStore(AuthStore, (state) => state.envError);
  const [email, setEmail] = useState(pendingEmail);
  const { busy, error, setError, run, rest } = useStep();
  const field = useFocusOnShow();

  useEffect(() => {
    if (pendingEmail) setEmail(pendingEmail);
  }, [pendingEmail]);
  useEffect(() => {
    if (blockedMessage) setError(blockedMessage);
  }, [blockedMessage, setError]);

  const ready = isValidEmail(email) && !envError;
  const submit = async () => {
    if (ready && (await run(() => AuthStore.getState().requestOtp(email)))) rest();
  };

  return (
    <StepForm prompt="Enter your email to continue." error={envError ?? error} onSubmit={submit}>
      <GlassInput
        ref={field}
        type="email"
        name="email"
        autoComplete="email"
        aria-label="Email"
        placeholder="you@office.com"
        required
        className="h-10 px-3 text-md"
        value={email}
        disabled={busy || envError !== null}
        onChange={(event) => setEmail(event.target.value)}
      />
      <StepButton label="Continue" busyLabel="Continue..." busy={busy} ready={ready} />
    </StepForm>
  );
}

/** Basic check before the request. Only the service knows whether the address exists. */
function isValidEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim());
}
