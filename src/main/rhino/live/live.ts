import { expandUserPath } from '../../agent/paths/expandUserPath';
import { LiveLinks } from '../../cad/LiveLinks';
import type { RhinoFacts, RhinoLive } from '../parts';
import { type LinkParts, RhinoLink } from './RhinoLink';

type LiveFacts = Pick<RhinoFacts, 'home' | 'env' | 'agentWork' | 'noteModelChanged'>;

export function createRhinoLive(facts: LiveFacts, parts: LinkParts): RhinoLive {
  const links = new LiveLinks(parts.pages, (file) => new RhinoLink(file, facts, parts));
  const expand = (path: string) => expandUserPath(path, facts.home, facts.env);

  return {
    async watchRhinoDocument(path, page) {
      parts.models.noteRhino3DViewer(path, page);
      const { state } = await links.watch(expand(path), page, path);
      return { ...state, path };
    },
    unwatchRhinoDocument: (path, page) => links.unwatch(page, path),
    stopAllRhinoLiveLinks: () => links.stopAll(),
    rhinoEditExpectation(path) {
      const state = links.find(expand(path))?.state;
      return state ? { session: state.session, counter: state.counter } : null;
    },
  };
}
