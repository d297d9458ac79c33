import { type CSSProperties, useEffect, useId, useState } from 'react';
import { cn } from '../cn';
import { useIsIdle } from '../idle';
import { useReducedMotion } from '../useMediaQuery';
import {
  MARK_INK,
  MARK_LEG_STROKE,
  MARK_MAIN_STROKE,
  MARK_STROKE_WIDTH,
  MARK_VIEW_BOX,
  pathOf,
} from './markShape';

const INK = MARK_INK.map((outline) => `${pathOf(outline)}Z`).join('');

export interface DolvaMarkProps {
  readonly className?: string;
  readonly size?: number;
  /**
   * Draws the logo stroke by stroke when it appears. If this is set later, the logo stays complete at first.
   */
  readonly draw?: boolean;
  /** With `draw`: repeats the drawing, and shows the complete logo for `holdMs` in between. */
  readonly loop?: boolean;
  readonly holdMs?: number;
  /** With `loop`: also continues while the user is idle, because the logo shows that work is going on. */
  readonly restless?: boolean;
}

type Phase = 'draw' | 'hold' | 'fade';

/** The logo. Its colours come from the variables `--mark-top` and `--mark-bottom`. */
export function DolvaMark({
  className,
  size = 22,
  draw = false,
  loop = false,
  holdMs = 8580,
  restless = false,
}: DolvaMarkProps) {
  const id = useId();
  const still = useReducedMotion();
  const [phase, setPhase] = useState<Phase>(draw ? 'draw' : 'hold');
  const moving = draw && !still;
  const resting = useIsIdle() && !restless;

  useEffect(() => {
    if (!moving || !loop || resting || phase !== 'hold') return;
    const timer = setTimeout(() => setPhase('fade'), holdMs);
    return () => clearTimeout(timer);
  }, [moving, loop, resting, phase, holdMs]);

  const drawing = moving && phase === 'draw';
  return (
    <svg
      aria-hidden="true"
      viewBox={MARK_VIEW_BOX}
      width={size}
      height={size}
      className={cn('shrink-0 overflow-hidden', className)}
    >
      <defs>
        <linearGradient id={`${id}ink`} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" style={{ stopColor: 'var(--mark-top)' }} />
          <stop offset="1" style={{ stopColor: 'var(--mark-bottom)' }} />
        </linearGradient>
        {moving && (
          <mask id={`${id}drawn`} maskUnits="userSpaceOnUse" x="198" y="160" width="400" height="400">
            <g
              fill="none"
              stroke="#fff"
              strokeWidth={MARK_STROKE_WIDTH}
              strokeLinecap="round"
              strokeLinejoin="round"
            >
              <path
                d={pathOf(MARK_MAIN_STROKE)}
                pathLength={1000}
                strokeDasharray="1000 2000"
                style={drawing ? strokeStyle(1000, '980ms') : undefined}
              />
              <path
                d={pathOf(MARK_LEG_STROKE)}
                pathLength={1000}
                strokeDasharray="1000 2000"
                // One more than the length of the stroke, or its round cap would already show as a dot.
                style={drawing ? strokeStyle(1001, '360ms', '840ms') : undefined}
                onAnimationEnd={() => loop && setPhase('hold')}
              />
            </g>
          </mask>
        )}
      </defs>
      <path
        d={INK}
        fill={`url(#${id}ink)`}
        fillRule="evenodd"
        mask={moving ? `url(#${id}drawn)` : undefined}
        style={moving && phase === 'fade' ? { animation: 'vanish 220ms linear forwards' } : undefined}
        onAnimationEnd={() => setPhase('draw')}
      />
    </svg>
  );
}

function strokeStyle(hidden: number, duration: string, delay = '0ms'): CSSProperties {
  return {
    strokeDashoffset: hidden,
    animation: `draw-stroke ${duration} cubic-bezier(.25, .25, .65, 1) ${delay} forwards`,
  };
}

export interface DolvaLogoProps {
  readonly className?: string;
  readonly compact?: boolean;
  readonly draw?: boolean;
  readonly loop?: boolean;
  readonly markSize?: number;
  readonly layout?: 'row' | 'stack';
  readonly wordClassName?: string;
}

export function DolvaLogo({
  className,
  compact = false,
  draw = false,
  loop = false,
  markSize = 22,
  layout = 'row',
  wordClassName,
}: DolvaLogoProps) {
  const mark = <DolvaMark size={markSize} draw={draw} loop={loop} />;
  const look = cn('inline-flex items-center gap-2', layout === 'stack' && 'flex-col gap-3', className);
  if (compact) {
    return (
      <span role="img" aria-label="Dolva" className={look}>
        {mark}
      </span>
    );
  }
  return (
    <span className={look}>
      {mark}
      <span className={cn('font-semibold text-[17px] tracking-[-0.01em]', wordClassName)}>Dolva</span>
    </span>
  );
}
