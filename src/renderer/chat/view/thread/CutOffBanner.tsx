import { GlassButton } from '../../../kit/controls/GlassButton';
import { ComposerStrip } from './ComposerStrip';

export interface CutOffBannerProps {
  readonly onContinue: () => void;
  readonly onClose: () => void;
}

export function CutOffBanner({ onContinue, onClose }: CutOffBannerProps) {
  return (
    <ComposerStrip text="Connection lost. This run stopped." onClose={onClose}>
      <GlassButton size="xs" variant="primary" onClick={onContinue}>
        Continue
      </GlassButton>
    </ComposerStrip>
  );
}
