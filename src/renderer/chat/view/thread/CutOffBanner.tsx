import { X } from 'lucide-react';
import { GlassButton } from '../../../kit/GlassButton';

const TEXT = 'Connection lost. This run stopped.';

export interface CutOffBannerProps {
  readonly onContinue: () => void;
  readonly onClose: () => void;
}

export function CutOffBanner({ onContinue, onClose }: CutOffBannerProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset groups form fields, and here are none.
    <div
      role="group"
      aria-label={TEXT}
      className="mx-2 flex items-center gap-1 rounded-t-xl border border-line border-b-0 bg-surface py-1.5 pr-1.5 pl-3 text-base"
    >
      <span className="min-w-0 flex-1 text-ink-2">{TEXT}</span>
      <GlassButton size="xs" variant="primary" onClick={onContinue}>
        Continue
      </GlassButton>
      <button
        type="button"
        aria-label="Close"
        title="Close"
        className="grid size-7 place-items-center rounded-md text-ink-3 hover:bg-hover hover:text-ink"
        onClick={onClose}
      >
        <X className="size-3.5" />
      </button>
    </div>
  );
}
