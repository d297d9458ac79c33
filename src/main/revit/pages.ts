import { expandUserPath } from '../agent/paths/expandUserPath';
import { DocumentMap } from '../cad/DocumentMap';
import { tellPage, WatchingPages } from '../cad/WatchingPages';
import type { RevitFacts, RevitPages } from './parts';

export function createRevitPages({ home, env }: Pick<RevitFacts, 'home' | 'env'>): RevitPages {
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
