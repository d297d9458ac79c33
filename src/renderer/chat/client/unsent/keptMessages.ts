/** What was written and not sent, as the core keeps it beyond the life of the page. */

const REST_MS = 300;

const waiting = new Map<string, () => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Each user has messages of their own in a project, which they may share. */
export function placeOf(userId: string, projectId: string | null): string {
  return `${userId} ${projectId ?? ''}`;
}

/** Empty when the core can't tell: writing on counts for more. */
export async function takeMessages(place: string): Promise<Readonly<Record<string, unknown>>> {
  flushMessages();
  try {
    return await dolva.unsent.take(place);
  } catch (error) {
    console.error('The unsent messages could not be read', error);
    return {};
  }
}

/** Soon, and at once when the page goes. */
export function keepMessage(place: string, key: string, message: unknown): void {
  waiting.set(`${place} ${key}`, () => dolva.unsent.keep(place, key, message));
  // Whoever types without a pause must not wait for one.
  timer ??= setTimeout(flushMessages, REST_MS);
}

/** At once; ends when it is on the disk, or when the core can't tell. */
export async function secureMessages(): Promise<void> {
  // The core does what a page asks in its order, so its answer comes after the writing.
  await takeMessages('');
}

export function flushMessages(): void {
  clearTimeout(timer);
  timer = undefined;
  for (const keep of waiting.values()) keep();
  waiting.clear();
}
