import { GlassButton } from '../../../kit/controls/GlassButton';
import { useIntroFilmReady } from '../../launch/film/filmBuffer';

interface StepButtonProps {
  readonly label: string;
  readonly busyLabel: string;
  readonly busy: boolean;
  /** Whether the fields contain everything that the step needs. */
  readonly ready: boolean;
}

export function StepButton({ label, busyLabel, busy, ready }: StepButtonProps) {
  const filmReady = useIntroFilmReady();
  return (
    <GlassButton
      type="submit"
      variant="primary"
      className="mt-3 w-full"
      disabled={!ready || busy || !filmReady}
      aria-busy={busy || undefined}
    >
      {filmReady ? (busy ? busyLabel : label) : 'Loading'}
    </GlassButton>
  );
}
