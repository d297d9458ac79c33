import { expandUserPath } from '../../agent/paths/expandUserPath';
import { DocumentMap } from '../../cad/DocumentMap';
import type { RevitFacts, RevitLive } from '../parts';
import { type LinkParts, LiveLink } from './LiveLink';

type LiveFacts = Pick<RevitFacts, 'home' | 'env' | 'ports' | 'agentWork' | 'noteModelChanged'>;

export function createRevitLive(facts: LiveFacts, parts: LinkParts): RevitLive {
  const links = new DocumentMap<{ readonly link: LiveLink; readonly started: Promise<void> }>();
  const expand = (path: string) => expandUserPath(path, facts.home, facts.env);
  const linkTo = (path: string) => links.get(expand(path))?.link;
  const stopping = new Set<Promise<void>>();

  const begin = (file: string) => {
    const link = new LiveLink(file, facts, parts);
    const begun = { link, started: link.start() };
    links.set(file, begun);
    return begun;
  };

  const stop = (file: string) => {
    const link = links.get(file)?.link;
    links.delete(file);
    if (!link) return;
    const stopped = link.stop().finally(() => stopping.delete(stopped));
    stopping.add(stopped);
  };

  return {
    async watchRevitDocument(path, page) {
      const file = expand(path);
      const { link, started } = links.get(file) ?? begin(file);
      // Before anything is waited for, so that a page that leaves meanwhile ends its watch.
      parts.pages.add(path, page, () => stop(file));
      parts.models.noteRevit3DViewer(path, page);
      try {
        await started;
      } catch (error) {
        parts.pages.remove(path, page);
        throw error;
      }
      await link.reconcile();
      return { ...link.state, path };
    },
    async unwatchRevitDocument(path, page) {
      parts.pages.remove(path, page);
      await Promise.all(stopping);
    },
    async stopAllRevitLiveLinks() {
      for (const { link } of links.values()) stop(link.file);
      await Promise.all(stopping);
    },
    revitLiveState: (path) => linkTo(path)?.state ?? null,

    markRevitEditorOp: (path, ids) => linkTo(path)?.marks.beginOp(ids) ?? (() => {}),
    markRevitSave: (path) => linkTo(path)?.marks.beginSave() ?? (() => {}),
    notePendingRevitUndo: (path, route) => linkTo(path)?.marks.noteUndo(route),
    adoptRevitRevision: (path, revision) => linkTo(path)?.adoptRevision(revision),
    noteRevitCreatedIds: (path, ids) => linkTo(path)?.noteEdited(ids),
  };
}
