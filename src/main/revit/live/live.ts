import type { RevitLiveState } from '../../../shared/cad/revit/link';
import type { ShellPage } from '../../../shell/shell';
import { LiveLinks } from '../../cad/live/LiveLinks';
import type { RevitFacts } from '../facts';
import { type LinkParts, RevitLink } from './RevitLink';

type LiveFacts = Pick<RevitFacts, 'ports' | 'agentWork' | 'noteModelChanged'>;

/** Follows documents in Revit for the pages that watch them. */
export interface RevitLive {
  watchRevitDocument(file: string, page: ShellPage, path?: string): Promise<RevitLiveState>;
  unwatchRevitDocument(file: string, page: ShellPage, path?: string): Promise<void>;
  stopAllRevitLiveLinks(): Promise<void>;
  /** Returns null if no page watches the document. */
  revitLiveState(path: string): Pick<RevitLiveState, 'port' | 'revision'> | null;

  /**
   * Must be called before an edit is sent. Returns a function to call when the edit has ended, with the ids
   * of the created elements.
   */
  markRevitEditorOp(path: string, ids: readonly number[]): (created: readonly number[]) => void;
  markRevitSave(path: string): () => void;
  notePendingRevitUndo(path: string, route: 'undo' | 'redo'): void;
  adoptRevitRevision(path: string, revision: string | null): void;
  noteRevitCreatedIds(path: string, ids: readonly number[]): void;
}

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
