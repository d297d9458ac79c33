import type { ShellPage } from '../../../shell/shell';
import { DocumentMap } from '../DocumentMap';
import type { DocumentPages } from './DocumentPages';

/** Follows one document in its program. */
export interface DocumentLink {
  readonly file: string;
  /** Rejects if no port is available for events. */
  start(): Promise<void>;
  /** Checks whether the program has the document open, and subscribes to its events. */
  reconcile(): Promise<void>;
  stop(): Promise<void>;
}

/** Keeps one link for each document while at least one page watches it. */
export class LiveLinks<Link extends DocumentLink> {
  readonly #links = new DocumentMap<{ readonly link: Link; readonly started: Promise<void> }>();
  readonly #stopping = new Set<Promise<void>>();

  constructor(
    private readonly pages: DocumentPages,
    private readonly linkTo: (file: string) => Link,
  ) {}

  find(file: string): Link | undefined {
    return this.#links.get(file)?.link;
  }

  /** `path` is the path that the page uses for the document. */
  async watch(file: string, page: ShellPage, path: string): Promise<Link> {
    const { link, started } = this.#links.get(file) ?? this.#begin(file);
    // Added before the first `await`, so that a page that closes in the meantime ends its watch.
    this.pages.add(file, page, () => this.#stop(file), path);
    try {
      await started;
    } catch (error) {
      this.pages.remove(file, page);
      throw error;
    }
    await link.reconcile();
    return link;
  }

  async unwatch(file: string, page: ShellPage): Promise<void> {
    this.pages.remove(file, page);
    await Promise.all(this.#stopping);
  }

  async stopAll(): Promise<void> {
    for (const { link } of this.#links.values()) this.#stop(link.file);
    await Promise.all(this.#stopping);
  }

  #begin(file: string) {
    const link = this.linkTo(file);
    const begun = { link, started: link.start() };
    this.#links.set(file, begun);
    return begun;
  }

  #stop(file: string): void {
    const link = this.#links.get(file)?.link;
    this.#links.delete(file);
    if (!link) return;
    const stopped = link.stop().finally(() => this.#stopping.delete(stopped));
    this.#stopping.add(stopped);
  }
}
