import type { Box3 } from 'three';
import { lengthText } from '../../kit/text/typedNumber';
import type { Storey } from '../../models/preparedModel';

export interface CutHeightSliderProps {
  /** Bounding box of the model, or null if the model is empty. */
  readonly box: Box3 | null;
  readonly storeys: readonly Storey[];
  /** Height of the cut in metres, or null if nothing is cut. */
  readonly value: number | null;
  readonly onChange: (height: number) => void;
}

export function CutHeightSlider({ box, storeys, value, onChange }: CutHeightSliderProps) {
  const [min, max] = box ? [box.min.y, box.max.y] : [0, 10];
  const height = value ?? max;
  const text = heightText(height, storeys);
  return (
    <input
      type="range"
      aria-label="Cut height"
      title={`Cut height ${text}`}
      aria-valuetext={text}
      className="w-24 min-w-12 accent-accent"
      min={min}
      max={max}
      step={(max - min) / 200 || 0.01}
      value={height}
      onChange={(event) => onChange(event.target.valueAsNumber)}
    />
  );
}

/**
 * Describes a height by the storey in which it lies, because models may have been moved to another height.
 */
function heightText(height: number, storeys: readonly Storey[]): string {
  const storey = storeys.findLast(({ elevation }) => elevation <= height);
  return storey
    ? `${lengthText(height - storey.elevation, 'm')} above ${storey.name}`
    : lengthText(height, 'm');
}
