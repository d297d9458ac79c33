/** One figure of the benchmark: what the app needs, against the plainest way to do the same. */
export interface Figure {
  readonly name: string;
  readonly baseline: string;
  /** Both in milliseconds, measured in one run, since machines are noisy. */
  measure(): Promise<{ readonly ours: number; readonly plain: number }>;
  /** The ratio that must hold; null where it is only told. */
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

/** Takes turns, so that a slow moment of the machine hits both sides. */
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
