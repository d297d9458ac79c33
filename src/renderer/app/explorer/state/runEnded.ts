import { Notice, type Stop } from '../../../../shared/lifecycle';

const runEnded = new Notice<[chatId: string]>();

/**
 * Notifies listeners that an agent run has ended, because it may have changed files that no watcher observes.
 */
export function announceRunEnded(chatId: string): void {
  runEnded.emit(chatId);
}

export function onRunEnded(listener: (chatId: string) => void): Stop {
  return runEnded.on(listener);
}
