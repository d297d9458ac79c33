import { REFUSED, Refusal } from '../Archicad';
import { perProject } from '../Project';
import { guidOf, newGuid, recordOf, recordsOf, reference, textOf } from '../values';
import { type Commands, carryOut, changeable, done, each, elementOf } from './command';

const noGroup = { groupId: { guid: '00000000-0000-0000-0000-000000000000' } };

const ownReservations = perProject(() => new Set<string>(), false);

/** Commands for groups, locks, reservations and links between elements. */
export const relations: Commands = {
  CreateGroups: (archicad, { elementGroups }) => ({
    groupGuids: each(elementGroups, ({ elements }) => {
      const members = recordsOf(elements).map((entry) => changeable(archicad, entry));
      if (members.length < 2) throw new Refusal(REFUSED, 'A group needs two elements');
      const guid = newGuid();
      for (const member of members) archicad.project.put({ ...member, group: guid });
      return { groupId: { guid } };
    }),
  }),
  UngroupElements: ({ project }, { groups }) =>
    carryOut(groups, ({ groupId }) => {
      const guid = guidOf(groupId);
      const members = [...project.elements.values()].filter(
        ({ group }) => group !== undefined && group === guid,
      );
      if (members.length === 0) throw new Refusal(REFUSED, 'There is no such group');
      for (const { group, ...member } of members) project.put(member);
    }),
  GetGroupsOfElements: (archicad, { elements }) => ({
    groupGuids: each(elements, (entry) => {
      const { group } = elementOf(archicad, entry);
      return group ? { groupId: { guid: group } } : noGroup;
    }),
  }),

  LockElements: (archicad, { elements }) =>
    carryOut(elements, (entry) => {
      const element = elementOf(archicad, entry);
      if (!element.locked) archicad.project.put({ ...element, locked: true });
    }),
  UnlockElements: (archicad, { elements }) =>
    carryOut(elements, (entry) => {
      const { locked, ...element } = elementOf(archicad, entry);
      if (locked) archicad.project.put(element);
    }),
  ReserveElements: (archicad, { elements }) => ({
    conflicts: recordsOf(elements).flatMap((entry) => {
      const { guid, reservedBy } = elementOf(archicad, entry);
      if (reservedBy) return [{ ...reference(guid), user: { userName: reservedBy } }];
      ownReservations.of(archicad.project).add(guid);
      return [];
    }),
  }),
  ReleaseElements: (archicad, { elements }) =>
    carryOut(elements, (entry) => {
      ownReservations.of(archicad.project).delete(elementOf(archicad, entry).guid);
    }),
  GetReservationStatusOfElements: (archicad, { elements }) => ({
    reservationStatuses: each(elements, (entry) => {
      const { guid, reservedBy } = elementOf(archicad, entry);
      if (!archicad.project.isTeamwork) return { status: 'NotTeamwork' };
      if (reservedBy) return { status: 'Locked', reservedBy: { userName: reservedBy } };
      return { status: ownReservations.of(archicad.project).has(guid) ? 'Editable' : 'Free' };
    }),
  }),

  MergeElements: (archicad, { elements }) => {
    const [first, ...others] = recordsOf(elements).map((entry) => changeable(archicad, entry));
    if (!first || others.length === 0 || others.some(({ type }) => type !== first.type)) {
      throw new Refusal(REFUSED, 'Only elements of one type can be merged');
    }
    return done;
  },

  TrimElements: (archicad, { elements, trimmingElement, trimType }) => {
    const trimmers = [...archicad.project.elements.values()].filter(
      ({ type }) => type === 'Roof' || type === 'Shell',
    );
    const trimmerGuid = guidOf(trimmingElement);
    const by = trimmerGuid ? trimmers.filter(({ guid }) => guid === trimmerGuid) : trimmers;
    if (by.length === 0) throw new Refusal(REFUSED, 'There is no roof or shell to trim to');
    return carryOut(elements, (entry) => {
      const element = changeable(archicad, entry);
      const trims = Object.fromEntries(by.map(({ guid }) => [guid, textOf(trimType, 'KeepInside')]));
      const kept = { ...element.kept, trims: { ...element.kept?.trims, ...trims } };
      archicad.project.put({ ...element, kept });
    });
  },
  RemoveElementTrims: (archicad, { elementPairs }) =>
    carryOut(elementPairs, ({ elementId, trimmingElementId }) => {
      const element = changeable(archicad, { elementId });
      const trimmer = guidOf(trimmingElementId) ?? '';
      const { [trimmer]: removed, ...trims } = element.kept?.trims ?? {};
      if (removed === undefined) throw new Refusal(REFUSED, 'The element isn’t trimmed by that element');
      archicad.project.put({ ...element, kept: { ...element.kept, trims } });
    }),
  GetElementTrims: (archicad, { elements }) => ({
    elementTrims: each(elements, (entry) => {
      const { guid, type, kept } = elementOf(archicad, entry);
      if (type === 'Column') throw new Refusal(REFUSED, 'A column does not tell what it is trimmed by');
      const trimmed = [...archicad.project.elements.values()].filter((other) => other.kept?.trims?.[guid]);
      return {
        trimmedBy: Object.entries(kept?.trims ?? {}).map(([trimmer, trimType]) => ({
          ...reference(trimmer),
          trimType,
        })),
        trims: trimmed.map((other) => reference(other.guid)),
      };
    }),
  }),

  CreateSolidElementLinks: (archicad, { solidLinks }) =>
    carryOut(solidLinks, ({ targetId, operatorId, operation, linkFlags }) => {
      const target = changeable(archicad, targetId);
      const operator = elementOf(archicad, operatorId);
      if (target.guid === operator.guid) throw new Refusal(REFUSED, 'An element can’t cut itself');
      const link = { operation, linkFlags: { skipPolygonHoles: false, ...recordOf(linkFlags) } };
      const links = { ...target.kept?.solidLinks, [operator.guid]: link };
      archicad.project.put({ ...target, kept: { ...target.kept, solidLinks: links } });
    }),
  RemoveSolidElementLinks: (archicad, { solidLinks }) =>
    carryOut(solidLinks, ({ targetId, operatorId }) => {
      const target = changeable(archicad, targetId);
      const { [guidOf(operatorId) ?? '']: removed, ...links } = target.kept?.solidLinks ?? {};
      if (!removed) throw new Refusal(REFUSED, 'There is no such link');
      archicad.project.put({ ...target, kept: { ...target.kept, solidLinks: links } });
    }),
  GetSolidElementLinks: (archicad, { elements }) => ({
    solidLinks: each(elements, (entry) => ({
      solidLinksWithTheGivenTarget: Object.entries(elementOf(archicad, entry).kept?.solidLinks ?? {}).map(
        ([guid, link]) => ({ operatorId: { guid }, ...recordOf(link) }),
      ),
    })),
  }),
};
