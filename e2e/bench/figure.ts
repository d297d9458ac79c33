/** A figure of the benchmark: the time that the app needs, compared with the simplest way to do the same. */
export interface Figure {
  readonly name: string;
  readonly baseline: string;
  /** Returns both times in ms, measured in the same run because the speed of machines varies. */
  measure(): Promise<{ readonly ours: number; readonly plain: number }>;
  /** Maximum ratio of the two times, or null if the ratio is only reported. */
  readonly atMost: number | null;
}

export function median(times: readonly number[]): number {
  const sorted = [...times].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

export async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Measures the app and the baseline in turn, so that a temporary slowdown of the machine affects both. */
export async function alternate(
  rounds: number,
  ours: () => Promise<number>,
  plain: () => Promise<number>,
): Promise<{ readonly ours: number; readonly plain: number }> {
  const times = { ours: [] as number[], plain: [] as number[] };
  for (let round = 0; round < rounds; round += 1) {
    times.plain.push(await plain());
    times.ours.push(await ours());
  }
  return { ours: median(times.ours), plain: median(times.plain) };
}
