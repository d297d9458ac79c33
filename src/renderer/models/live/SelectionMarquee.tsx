import type { BoxTake } from '../../kit/marquee';
import { MARQUEE_DASH } from '../../kit/marquee';
import type { ScreenRect } from '../elements/boxSelection';

export interface SelectionMarqueeProps {
  readonly box: ScreenRect;
  readonly mode: BoxTake;
  /** Whether the box is drawn as in Archicad. */
  readonly isArchicadLook: boolean;
}

/** Half the width of the cross in pixels. */
const CROSS = 4;

/** Shows the selection box that the user draws over a 3D view. */
export function SelectionMarquee({ box: { x0, y0, x1, y1 }, mode, isArchicadLook }: SelectionMarqueeProps) {
  const rect = {
    x: Math.min(x0, x1),
    y: Math.min(y0, y1),
    width: Math.abs(x1 - x0),
    height: Math.abs(y1 - y0),
  };
  const touches = mode === 'touching';
  return (
    <svg aria-hidden="true" className="pointer-events-none absolute inset-0 size-full text-ink">
      {isArchicadLook ? (
        <>
          <rect
            {...rect}
            fill="currentColor"
            fillOpacity={0.14}
            stroke="currentColor"
            strokeDasharray={MARQUEE_DASH[touches ? 'touch' : 'inside'].join(' ')}
          />
          <path
            d={`M${x0 - CROSS} ${y0 - CROSS}L${x0 + CROSS} ${y0 + CROSS}M${x0 - CROSS} ${y0 + CROSS}L${x0 + CROSS} ${y0 - CROSS}`}
            stroke="currentColor"
            strokeWidth={1.5}
          />
        </>
      ) : (
        <rect {...rect} fill="#2f6bff1a" stroke="#2f6bff" strokeDasharray={touches ? '5 4' : undefined} />
      )}
    </svg>
  );
}
