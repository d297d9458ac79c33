import type { ClaimedMessages } from '../../../../shared/records/app';

/**
 * Time in ms after which changed messages are stored by the core. They survive a reload and a restart there.
 */
const REST_MS = 300;

const waiting = new Map<string, () => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

/** Returns the key for a user's unsent messages in a project, which several users may share. */
export function messagesKey(userId: string, projectId: string | null): string {
  return `${userId} ${projectId ?? ''}`;
}

/**
 * Returns the stored messages, except those under some keys. Returns none if the core fails: the user must be able
 * to write in any case.
 */
export async function takeMessages(
  place: string,
  except: readonly string[] = [],
): Promise<Readonly<Record<string, unknown>>> {
  flushMessages();
  try {
    return await dolva.unsent.take(place, except);
  } catch (error) {
    console.error('The unsent messages could not be read', error);
    return {};
  }
}

/**
 * Returns the message that this page was editing under a key, and those that closed windows have left. The next
 * message that is stored under the key replaces them all.
 */
export async function claimMessages(place: string, key: string): Promise<ClaimedMessages> {
  flushMessages();
  try {
    return await dolva.unsent.claim(place, key);
  } catch (error) {
    console.error('The unsent messages of a chat could not be read', error);
    return { own: null, left: [] };
  }
}

/** Stores an unsent message after a short delay, or at once when the page is closed. */
export function keepMessage(place: string, key: string, message: unknown): void {
  waiting.set(`${place} ${key}`, () => dolva.unsent.keep(place, key, message));
  // The timer is not restarted, so that continuous typing can't delay it.
  timer ??= setTimeout(flushMessages, REST_MS);
}

/** Stores all messages now. Resolves when they are on disk, or if the core fails. */
export async function secureMessages(): Promise<void> {
  // The core handles the requests of a page in order, so it responds after writing the messages.
  await takeMessages('');
}

export function flushMessages(): void {
  clearTimeout(timer);
  timer = undefined;
  for (const keep of waiting.values()) keep();
  waiting.clear();
}
