import { pause } from '../../../app/backend/pause';

const RETRY_MS = 1000;

/**
 * Sends an edit again if its response got lost. The edit must have a key: the program applies it only once,
 * and then returns its result.
 */
export async function repeatIfLost<Result>(
  send: () => Promise<Result>,
  isLost: (result: Result) => boolean,
): Promise<Result> {
  const result = await send();
  if (!isLost(result)) return result;
  await pause(RETRY_MS, new AbortController().signal);
  return send();
}

export const lostResponseMessage = (program: string, label: string): string =>
  `${label}: the response from ${program} got lost. Check there whether it was done.`;
