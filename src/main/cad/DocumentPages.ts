import type { ShellPage } from '../../shell/shell';
import { expandUserPath } from '../agent/paths/expandUserPath';
import { DocumentMap } from './DocumentMap';
import { type DocumentNotice, type DocumentPush, tellPage, WatchingPages } from './WatchingPages';

export interface AskingPage {
  readonly page: ShellPage;
  readonly path: string;
}

/** The pages that watch the documents of one program. */
export interface DocumentPages {
  /** `onLast` is called when nobody watches the document any more. */
  add(path: string, page: ShellPage, onLast: () => void): void;
  remove(path: string, page: ShellPage): void;
  /** Tells all that watch it, and the pages that asked, which may not watch yet; each under its own path. */
  push<Key extends DocumentPush>(
    path: string,
    channel: Key,
    record: DocumentNotice<Key>,
    asking?: AskingPage | readonly AskingPage[],
  ): void;
}

interface Places {
  readonly home: string;
  readonly env: NodeJS.ProcessEnv;
}

export function createDocumentPages({ home, env }: Places): DocumentPages {
  const documents = new DocumentMap<WatchingPages>();
  const expand = (path: string) => expandUserPath(path, home, env);

  return {
    add(path, page, onLast) {
      const document = expand(path);
      const watching =
        documents.get(document) ??
        new WatchingPages(() => {
          documents.delete(document);
          onLast();
        });
      documents.set(document, watching);
      watching.add(page, path);
    },
    remove: (path, page) => documents.get(expand(path))?.remove(page),
    push(path, channel, record, asking = []) {
      const watching = documents.get(expand(path));
      watching?.push(channel, record);
      for (const { page, path: its } of [asking].flat()) {
        if (!watching?.has(page)) tellPage(page, its, channel, record);
      }
    },
  };
}
