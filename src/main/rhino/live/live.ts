import type { RhinoLiveState } from '../../../shared/cad/rhino/link';
import type { RhinoExpectation } from '../../../shared/cad/rhino/operations';
import type { ShellPage } from '../../../shell/shell';
import { LiveLinks } from '../../cad/live/LiveLinks';
import type { RhinoFacts } from '../facts';
import { type LinkParts, RhinoLink } from './RhinoLink';

type LiveFacts = Pick<RhinoFacts, 'agentWork' | 'noteModelChanged'>;

/** Follows documents in Rhino for the pages that watch them. */
export interface RhinoLive {
  watchRhinoDocument(file: string, page: ShellPage, path?: string): Promise<RhinoLiveState>;
  unwatchRhinoDocument(file: string, page: ShellPage, path?: string): Promise<void>;
  stopAllRhinoLiveLinks(): Promise<void>;
  /** Returns the revision that edits are based on, or null if no page watches the document. */
  rhinoEditExpectation(path: string): RhinoExpectation | null;
}

export function createRhinoLive(facts: LiveFacts, parts: LinkParts): RhinoLive {
  const links = new LiveLinks(parts.pages, (file) => new RhinoLink(file, facts, parts));

  return {
    async watchRhinoDocument(file, page, path = file) {
      parts.models.noteRhino3DViewer(file, page);
      const { state } = await links.watch(file, page, path);
      return { ...state, path };
    },
    unwatchRhinoDocument: (path, page) => links.unwatch(path, page),
    stopAllRhinoLiveLinks: () => links.stopAll(),
    rhinoEditExpectation(path) {
      const state = links.find(path)?.state;
      return state ? { session: state.session, counter: state.counter } : null;
    },
  };
}
