import { REFUSED, Refusal } from '../Archicad';
import { FLOOR_PLAN, type Project, perProject } from '../Project';
import { guidOf, newGuid, numberOf, recordsOf, reference, textOf } from '../values';
import type { Commands } from './command';

/** Captured element states: the modification number of each element, keyed by the GUID of the state. */
const states = perProject(() => new Map<string, ReadonlyMap<string, number>>(), false);

function stateOf(project: Project, id: unknown): ReadonlyMap<string, number> {
  const state = states.of(project).get(guidOf(id) ?? '');
  if (!state) throw new Refusal(REFUSED, 'The element state does not exist');
  return state;
}

const stampsOf = (project: Project) =>
  new Map(project.elementsIn(FLOOR_PLAN.guid).map(({ guid, stamp }) => [guid, stamp]));

/** Commands with which clients detect changes, either by notifications or by comparing two states. */
export const tracking: Commands = {
  SetElementNotificationClient: (archicad, parameters) => {
    const host = textOf(parameters.host, '127.0.0.1');
    const port = numberOf(parameters.port);
    if (port <= 0) throw new Refusal(REFUSED, '"port" is missing');
    archicad.addClient({ host, port, wants: parameters });
    return { success: true };
  },
  RemoveElementNotificationClient: (archicad, { host, port }) => {
    archicad.removeClient({ host: textOf(host, '127.0.0.1'), port: numberOf(port) });
    return { success: true };
  },
  CaptureElementState: ({ project }) => {
    const guid = newGuid();
    states.of(project).set(guid, stampsOf(project));
    return { stateId: { guid } };
  },
  GetElementChangesSince: ({ project }, { stateId, toStateId }) => {
    const before = stateOf(project, stateId);
    const after = toStateId === undefined ? stampsOf(project) : stateOf(project, toStateId);
    const now = [...after.keys()];
    const then = [...before.keys()];
    return {
      newElements: now.filter((guid) => !before.has(guid)).map(reference),
      modifiedElements: now
        .filter((guid) => before.has(guid) && before.get(guid) !== after.get(guid))
        .map(reference),
      deletedElements: then.filter((guid) => !after.has(guid)).map(reference),
    };
  },
  ReleaseElementState: ({ project }, { stateId }) => {
    stateOf(project, stateId);
    states.of(project).delete(guidOf(stateId) ?? '');
    return { success: true };
  },
  GetModificationStampsOfElements: ({ project }, { elements, maxCount }) => ({
    stamps: recordsOf(elements)
      .slice(0, numberOf(maxCount, 5000))
      .flatMap((entry) => {
        const element = project.elements.get(guidOf(entry) ?? '');
        return element ? [{ ...reference(element.guid), modiStamp: String(element.stamp) }] : [];
      }),
  }),
};
