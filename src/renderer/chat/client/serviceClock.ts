/**
 * Time in ms after which a response says nothing about the service's clock any more, because it may have been on
 * its way for that long.
 */
const FRESH_MS = 5_000;

/** Time in ms by which the service's clock is ahead of this computer's. */
let difference = 0;

/** Returns the current time of the service in ms since 1970. Runs and questions contain its times. */
export function serviceNow(): number {
  return Date.now() + difference;
}

/**
 * Learns the time of the service from a message to it and the response. The service's time lies between both,
 * so the known difference only changes as far as they prove it wrong.
 *
 * @param sentAt time of this computer at which the message was sent, in ms since 1970
 * @param stamp time of the service in the response, in ms since 1970
 */
export function learnServiceTime(sentAt: number, stamp: number): void {
  const now = Date.now();
  if (Number.isNaN(stamp) || now < sentAt || now - sentAt > FRESH_MS) return;
  difference = Math.min(stamp - sentAt, Math.max(stamp - now, difference));
}
