import { RotateCcw } from 'lucide-react';
import { GlassButton } from './GlassButton';

export interface RetryButtonProps {
  readonly title?: string | undefined;
  onRetry(): void;
}

export const RetryButton = ({ title, onRetry }: RetryButtonProps) => (
  <GlassButton size="xs" title={title} onClick={onRetry}>
    <RotateCcw aria-hidden="true" /> Retry
  </GlassButton>
);
