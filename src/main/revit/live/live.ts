import { LiveLinks } from '../../cad/live/LiveLinks';
import type { RevitFacts, RevitLive } from '../parts';
import { type LinkParts, RevitLink } from './RevitLink';

type LiveFacts = Pick<RevitFacts, 'ports' | 'agentWork' | 'noteModelChanged'>;

export function createRevitLive(facts: LiveFacts, parts: LinkParts): RevitLive {
  const links = new LiveLinks(parts.pages, (file) => new RevitLink(file, facts, parts));
  const linkTo = (path: string) => links.find(path);

  return {
    async watchRevitDocument(file, page, path = file) {
      parts.models.noteRevit3DViewer(file, page);
      const { state } = await links.watch(file, page, path);
      return { ...state, path };
    },
    unwatchRevitDocument: (path, page) => links.unwatch(path, page),
    stopAllRevitLiveLinks: () => links.stopAll(),
    revitLiveState: (path) => linkTo(path)?.state ?? null,

    markRevitEditorOp: (path, ids) => linkTo(path)?.marks.beginOp(ids) ?? (() => {}),
    markRevitSave: (path) => linkTo(path)?.marks.beginSave() ?? (() => {}),
    notePendingRevitUndo: (path, route) => linkTo(path)?.marks.noteUndo(route),
    adoptRevitRevision: (path, revision) => linkTo(path)?.adoptRevision(revision),
    noteRevitCreatedIds: (path, ids) => linkTo(path)?.noteEdited(ids),
  };
}
