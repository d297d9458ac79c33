import { expandUserPath } from '../../agent/paths/expandUserPath';
import { LiveLinks } from '../../cad/LiveLinks';
import type { RevitFacts, RevitLive } from '../parts';
import { type LinkParts, RevitLink } from './RevitLink';

type LiveFacts = Pick<RevitFacts, 'home' | 'env' | 'ports' | 'agentWork' | 'noteModelChanged'>;

export function createRevitLive(facts: LiveFacts, parts: LinkParts): RevitLive {
  const links = new LiveLinks(parts.pages, (file) => new RevitLink(file, facts, parts));
  const expand = (path: string) => expandUserPath(path, facts.home, facts.env);
  const linkTo = (path: string) => links.find(expand(path));

  return {
    async watchRevitDocument(path, page) {
      parts.models.noteRevit3DViewer(path, page);
      const { state } = await links.watch(expand(path), page, path);
      return { ...state, path };
    },
    unwatchRevitDocument: (path, page) => links.unwatch(page, path),
    stopAllRevitLiveLinks: () => links.stopAll(),
    revitLiveState: (path) => linkTo(path)?.state ?? null,

    markRevitEditorOp: (path, ids) => linkTo(path)?.marks.beginOp(ids) ?? (() => {}),
    markRevitSave: (path) => linkTo(path)?.marks.beginSave() ?? (() => {}),
    notePendingRevitUndo: (path, route) => linkTo(path)?.marks.noteUndo(route),
    adoptRevitRevision: (path, revision) => linkTo(path)?.adoptRevision(revision),
    noteRevitCreatedIds: (path, ids) => linkTo(path)?.noteEdited(ids),
  };
}
