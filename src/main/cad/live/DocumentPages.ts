import type { ShellPage } from '../../../shell/shell';
import { DocumentMap } from '../DocumentMap';
import { type DocumentNotice, type DocumentPush, WatchingPages } from './WatchingPages';

/** The pages that watch the documents of one program. */
export interface DocumentPages {
  /**
   * Adds a page. `onLast` is called when no page watches the document any more. `path` is the path that the
   * page uses for it.
   */
  add(document: string, page: ShellPage, onLast: () => void, path?: string): void;
  remove(document: string, page: ShellPage): void;
  /** Notifies all pages that watch the document. Each page receives its own path. */
  push<Key extends DocumentPush>(document: string, channel: Key, record: DocumentNotice<Key>): void;
}

export function createDocumentPages(): DocumentPages {
  const documents = new DocumentMap<WatchingPages>();

  return {
    add(document, page, onLast, path = document) {
      const watching =
        documents.get(document) ??
        new WatchingPages(() => {
          documents.delete(document);
          onLast();
        });
      documents.set(document, watching);
      watching.add(page, path);
    },
    remove: (document, page) => documents.get(document)?.remove(page),
    push: (document, channel, record) => documents.get(document)?.push(channel, record),
  };
}
