import { Notice, type Stop } from '../../../shared/lifecycle';

const runEnded = new Notice<[chatId: string]>();

/** Tells the page that an agent run has ended: files may have changed where no watcher looks. */
export function announceRunEnded(chatId: string): void {
  runEnded.emit(chatId);
}

export function onRunEnded(listener: (chatId: string) => void): Stop {
  return runEnded.on(listener);
}
