import './run.css';

/** Duration and delay of each square's animation in seconds, chosen so that no two squares stay in step. */
const SQUARES = [
  [1.3, 0.1],
  [0.9, 0.7],
  [1.6, 0.3],
  [1.1, 0.9],
  [1.7, 0],
  [1.0, 0.5],
  [1.4, 0.8],
  [1.2, 0.2],
  [1.5, 0.6],
] as const;

export interface RunningIndicatorProps {
  readonly compact?: boolean;
}

export function RunningIndicator({ compact = false }: RunningIndicatorProps) {
  return (
    <span role="status" aria-label="Running" className="running-mark" data-compact={compact || undefined}>
      {SQUARES.map(([period, delay]) => (
        <i key={period} style={{ animationDuration: `${period}s`, animationDelay: `${delay}s` }} />
      ))}
    </span>
  );
}
