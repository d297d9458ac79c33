import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { useFocusOnShow } from '../../../kit/useFocusOnShow';
import { isServiceLocal } from '../../buildSettings';
import { AuthStore } from '../AuthStore';
import { CodeFields, EMPTY_CODE } from './CodeFields';
import { StepButton } from './StepButton';
import { StepForm } from './StepForm';
import { useCountdown } from './useCountdown';
import { useStep } from './useStep';

const RESEND_AFTER_S = 59;

export function CodeStep() {
  const email = useStore(AuthStore, (state) => state.pendingEmail);
  const shownCode = useStore(AuthStore, (state) => state.shownCode);
  const [digits, setDigits] = useState(EMPTY_CODE);
  const { busy, error, setError, run, rest } = useStep();
  const countdown = useCountdown(RESEND_AFTER_S);
  const first = useFocusOnShow();
  const mail = !isServiceLocal();

  const full = digits.every((digit) => digit !== '');
  const submit = async () => {
    // After a refusal, the user types another code over this one.
    first.current?.focus();
    if (full) await run(() => AuthStore.getState().verifyOtp(email, digits.join('')));
    else setError('Please enter all 6 digits');
  };

  const resend = async () => {
    first.current?.focus();
    if (!(await run(() => AuthStore.getState().requestOtp(email)))) return;
    countdown.restart();
    setDigits(EMPTY_CODE);
    rest();
  };

  return (
    <StepForm
      prompt={
        <>
          <CodePlace mail={mail} shownCode={shownCode} />{' '}
          <span className="flex items-center justify-center gap-1">
            <strong className="selectable truncate font-semibold text-ink" title={email}>
              {email}
            </strong>
            <button
              type="button"
              aria-label="Edit email"
              title="Edit email"
              className="-mr-7 flex size-6 shrink-0 items-center justify-center rounded-sm text-ink-3 transition-colors hover:bg-hover hover:text-ink"
              onClick={() => AuthStore.getState().backToLogin()}
            >
              <Pencil className="size-3.5" />
            </button>
          </span>
        </>
      }
      error={error}
      onSubmit={submit}
    >
      <CodeFields
        digits={digits}
        disabled={busy}
        invalid={error !== null}
        first={first}
        onChange={(changed) => {
          setDigits(changed);
          setError(null);
        }}
      />
      <StepButton label="Confirm" busyLabel="Confirming..." busy={busy} ready={full} />
      <p className="mt-5 flex items-center justify-center gap-1.5 text-ink-2">
        {mail ? "Didn't receive an email?" : 'Need another code?'}
        {countdown.left > 0 && (
          <span className="text-ink-3 tabular-nums">0:{String(countdown.left).padStart(2, '0')}</span>
        )}
        <button
          type="button"
          className="rounded-xs font-medium text-ink underline-offset-2 enabled:hover:underline disabled:text-ink-3"
          disabled={busy || countdown.left > 0}
          onClick={resend}
        >
          Resend
        </button>
      </p>
      {mail && (
        <p className="mt-6 text-balance text-center text-ink-3 text-sm">
          Still nothing? Check your spam folder, or contact your administrator if your email hasn’t been
          allowed yet.
        </p>
      )}
    </StepForm>
  );
}

/** Tells the user where to find the code. The e-mail address follows this text. */
function CodePlace({ mail, shownCode }: { readonly mail: boolean; readonly shownCode: string | null }) {
  if (mail) return 'If an account exists, we’ve sent a 6-digit verification code to';
  if (!shownCode) {
    return 'The 6-digit verification code is shown in the terminal from which Dolva was started. It is for';
  }
  return (
    <>
      Your 6-digit verification code is{' '}
      <strong className="selectable font-semibold text-ink tabular-nums">{shownCode}</strong>. It is for
    </>
  );
}
