/** Returns the result of some work, or undefined if it takes too long. The work itself continues. */
export function within<Result>(work: Promise<Result>, timeoutMs: number): Promise<Result | undefined> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, Math.max(0, timeoutMs), undefined);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
