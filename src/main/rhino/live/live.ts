import { LiveLinks } from '../../cad/live/LiveLinks';
import type { RhinoFacts, RhinoLive } from '../parts';
import { type LinkParts, RhinoLink } from './RhinoLink';

type LiveFacts = Pick<RhinoFacts, 'agentWork' | 'noteModelChanged'>;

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
