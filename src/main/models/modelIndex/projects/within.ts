/** The result of some work, or undefined when it takes too long; the work goes on. */
export function within<Result>(work: Promise<Result>, timeoutMs: number): Promise<Result | undefined> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, Math.max(0, timeoutMs), undefined);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
