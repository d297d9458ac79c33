import { useEffect, useRef } from 'react';

const BAR_PX = 2;
const PITCH_PX = 5;
const QUIET = 0.05;

export interface VoiceLevelsProps {
  /** Levels from 0 to 1, the latest last. They are read again for each frame. */
  readonly levels: readonly number[];
  readonly live: boolean;
}

/** Shows how loud the recording is, with the latest level on the right. */
export function VoiceLevels({ levels, live }: VoiceLevelsProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    let frame = 0;
    const draw = () => {
      if (canvas.current) drawLevels(canvas.current, levels);
      if (live) frame = requestAnimationFrame(draw);
    };
    draw();
    return () => cancelAnimationFrame(frame);
  }, [levels, live]);
  return <canvas ref={canvas} className="h-6 w-0 min-w-0 flex-1 text-ink-2" />;
}

function drawLevels(canvas: HTMLCanvasElement, levels: readonly number[]): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  // Setting the size also clears the canvas.
  canvas.width = width * devicePixelRatio;
  canvas.height = height * devicePixelRatio;
  const context = canvas.getContext('2d');
  if (!context) return;
  context.scale(devicePixelRatio, devicePixelRatio);
  context.fillStyle = getComputedStyle(canvas).color;
  for (let bar = 0; bar < Math.floor(width / PITCH_PX); bar++) {
    const level = levels.at(-1 - bar) ?? 0;
    const isQuiet = level < QUIET;
    const length = isQuiet ? BAR_PX : Math.max(2 * BAR_PX, level * height);
    context.globalAlpha = isQuiet ? 0.45 : 0.9;
    context.beginPath();
    context.roundRect(width - BAR_PX - PITCH_PX * bar, (height - length) / 2, BAR_PX, length, BAR_PX / 2);
    context.fill();
  }
}
