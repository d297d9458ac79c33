import type { ChannelArguments, PushKey } from '../../../shared/dolvaApi';
import type { Stop } from '../../../shared/lifecycle';
import type { ShellPage } from '../../../shell/shell';

/** Channels whose only argument names the document that it is about. */
export type DocumentPush = {
  [Key in PushKey]: ChannelArguments<Key> extends readonly [{ readonly path: string }] ? Key : never;
}[PushKey];

export type DocumentNotice<Key extends DocumentPush> = Omit<ChannelArguments<Key>[0], 'path'>;

/** The pages that watch one document. Each is notified with the path that it asked for. */
export class WatchingPages {
  readonly #pages = new Map<ShellPage, { readonly path: string; readonly stop: Stop }>();

  /** `onLast` is called when no page watches any more. */
  constructor(private readonly onLast: () => void) {}

  add(page: ShellPage, path: string): void {
    if (this.#pages.has(page)) return;
    this.#pages.set(page, { path, stop: page.onDestroyed.once(() => this.remove(page)) });
    if (page.destroyed) this.remove(page);
  }

  remove(page: ShellPage): void {
    const watching = this.#pages.get(page);
    if (!watching) return;
    watching.stop();
    this.#pages.delete(page);
    if (this.#pages.size === 0) this.onLast();
  }

  has(page: ShellPage): boolean {
    return this.#pages.has(page);
  }

  push<Key extends DocumentPush>(channel: Key, record: DocumentNotice<Key>): void {
    for (const [page, { path }] of this.#pages) {
      // Builds the only argument of such a channel. TypeScript can't infer its type.
      page.push(channel, ...([{ ...record, path }] as unknown as ChannelArguments<Key>));
    }
  }

  clear(): void {
    for (const { stop } of this.#pages.values()) stop();
    this.#pages.clear();
  }
}
