import { Owner, type Stop } from '../../../../shared/lifecycle';

const SAMPLE_EVERY_MS = 60;
const SAMPLES = 1024;
/** Maximum number of levels that are kept: 36 seconds. */
const MAX_LEVELS = 600;
/** Amplifies the levels, because speech is far below the maximum of a microphone. */
const GAIN = 5;

/** Measures continuously how loud a stream is, from 0 to 1. */
export function followLevels(stream: MediaStream): {
  readonly levels: readonly number[];
  readonly end: Stop;
} {
  const owner = new Owner('sound levels');
  const context = new AudioContext();
  owner.own(() => void context.close().catch(() => undefined));
  const analyser = context.createAnalyser();
  analyser.fftSize = SAMPLES;
  context.createMediaStreamSource(stream).connect(analyser);

  const levels: number[] = [];
  const samples = new Float32Array(SAMPLES);
  const timer = setInterval(() => {
    analyser.getFloatTimeDomainData(samples);
    const loudness = Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / SAMPLES);
    levels.push(Math.min(1, loudness * GAIN));
    if (levels.length > MAX_LEVELS) levels.shift();
  }, SAMPLE_EVERY_MS);
  owner.own(() => clearInterval(timer));
  return { levels, end: owner.end };
}
