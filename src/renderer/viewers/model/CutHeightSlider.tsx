import type { Box3 } from 'three';

export interface CutHeightSliderProps {
  /** Bounding box of the model, or null if the model is empty. */
  readonly box: Box3 | null;
  /** Height of the cut in metres, or null if nothing is cut. */
  readonly value: number | null;
  readonly onChange: (height: number) => void;
}

export function CutHeightSlider({ box, value, onChange }: CutHeightSliderProps) {
  const [min, max] = box ? [box.min.y, box.max.y] : [0, 10];
  const height = value ?? max;
  return (
    <input
      type="range"
      aria-label="Cut height"
      title={`Cut height ${height.toFixed(2)} m`}
      className="w-24 min-w-12 accent-accent"
      min={min}
      max={max}
      step={(max - min) / 200 || 0.01}
      value={height}
      onChange={(event) => onChange(event.target.valueAsNumber)}
    />
  );
}
