import { cn } from '../../../../kit/cn';
import type { PictureSize, ScreenPointer } from '../../../client/runTypes';
import './pointer.css';

export interface ScreenshotPointerProps {
  readonly pointer: ScreenPointer | undefined;
  /** Size of the screenshot, whose pixels are the unit of the pointer's coordinates. */
  readonly size: PictureSize | undefined;
  readonly compact?: boolean;
}

const share = (place: number, length: number) => `${Math.min(100, Math.max(0, (place / length) * 100))}%`;

/** Marks where the agent clicked or dragged on a screenshot. */
export function ScreenshotPointer({ pointer, size, compact = false }: ScreenshotPointerProps) {
  if (!pointer || !size || size.width <= 0 || size.height <= 0) return null;
  const { type, x, y, path = [] } = pointer;
  return (
    <span aria-hidden="true" className="pointer-events-none absolute inset-0">
      {type === 'drag' && path.length > 1 && (
        <svg
          aria-hidden="true"
          viewBox={`0 0 ${size.width} ${size.height}`}
          preserveAspectRatio="none"
          className="absolute inset-0 size-full"
        >
          <polyline
            points={path.map((point) => `${point.x},${point.y}`).join(' ')}
            fill="none"
            stroke="var(--color-accent)"
            strokeWidth={compact ? 1.5 : 2.5}
            strokeDasharray={compact ? undefined : '6 8'}
            strokeLinecap="round"
            strokeLinejoin="round"
            vectorEffect="non-scaling-stroke"
          />
        </svg>
      )}
      <span
        className={cn('pointer-mark', !compact && type !== 'move' && 'pointer-mark-pulse')}
        data-compact={compact || undefined}
        style={{ left: share(x, size.width), top: share(y, size.height) }}
      />
    </span>
  );
}
