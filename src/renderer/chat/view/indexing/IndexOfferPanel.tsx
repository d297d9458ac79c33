import { useState } from 'react';
import { toast } from 'sonner';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { DolvaMark } from '../../../kit/logo/logo';

export interface IndexOfferPanelProps {
  readonly onStart: () => Promise<void>;
  readonly onSkip: () => void;
}

export function IndexOfferPanel({ onStart, onSkip }: IndexOfferPanelProps) {
  const [starting, setStarting] = useState(false);
  async function start() {
    setStarting(true);
    try {
      await onStart();
    } catch {
      toast.error(START_FAILED);
    } finally {
      setStarting(false);
    }
  }
  return (
    <div className="m-auto flex max-w-90 flex-col items-center gap-4 p-6 text-center">
      <DolvaMark size={34} draw />
      <h2 className="text-balance font-medium text-lg">
        Dolva wants to index the project{' '}
        <span className="rounded-full bg-selected px-1.5 py-0.5 align-middle font-medium text-ink-2 text-xs">
          Beta
        </span>
      </h2>
      <p className="text-ink-2">
        Indexing helps Dolva's AI understand the building models in this project better and work with them
        faster. It's recommended for big projects and large models.
      </p>
      <div className="flex gap-2">
        <GlassButton size="sm" variant="primary" disabled={starting} onClick={start}>
          {starting && <BusyRing />}
          {starting ? 'Starting…' : 'Start'}
        </GlassButton>
        <GlassButton size="sm" disabled={starting} onClick={onSkip}>
          Skip
        </GlassButton>
      </div>
    </div>
  );
}

export const START_FAILED = 'Could not start indexing the project.';
