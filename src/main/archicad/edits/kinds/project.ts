import { isRecord } from '../../../../shared/isRecord';
import { textOr } from '../../../../shared/read';
import { writeUnlessChanged } from '../heldBack';
import { refusalMessage } from '../replies';
import type { EditedArchicad, OperationKinds, OpResult } from './operationKind';

type Fields = Readonly<Record<string, unknown>>;

/** Operations on the project as a whole. */
export const project = {
  'ac.prefs': {
    run: (archicad, { set }) => setWhole(archicad, 'SetProjectPreferences', set, 'preferences'),
    async inverse({ set }, archicad) {
      const preferenceTypes = Object.keys(set).map((name) => name.charAt(0).toUpperCase() + name.slice(1));
      const before = cutTo(set, await archicad.tapir('GetProjectPreferences', { preferenceTypes }));
      return { undo: ({ failed }) => (failed.length > 0 ? [] : [{ op: 'ac.prefs', set: before }]) };
    },
  },
  'ac.projectNotes': {
    run: (archicad, { set, before }) =>
      writeUnlessChanged(archicad, {
        set,
        before,
        readNow: () => archicad.tapir('GetProjectNotes'),
        nameOf: () => 'Project Notes',
        write: (fields) => setWhole(archicad, 'SetProjectNotes', fields, 'projectNotes'),
      }),
    async inverse({ set }, archicad) {
      const notes = await archicad.tapir('GetProjectNotes');
      const before = Object.fromEntries(Object.keys(set).map((name) => [name, textOr(notes[name], '')]));
      return {
        undo: ({ failed }) =>
          failed.length > 0 ? [] : [{ op: 'ac.projectNotes', set: before, before: set }],
      };
    },
  },
} satisfies Partial<OperationKinds>;

async function setWhole(
  archicad: EditedArchicad,
  command: string,
  set: Fields,
  id: string,
): Promise<Partial<OpResult>> {
  const message = refusalMessage(await archicad.tapir(command, set));
  return message === null ? {} : { failed: [{ id, message }] };
}

/** Returns the current values of all fields that an edit sets, at any depth. Unknown values are left out. */
function cutTo(set: Fields, current: Fields): Fields {
  return Object.fromEntries(
    Object.entries(set).flatMap(([name, value]) => {
      const old = current[name];
      if (old === undefined) return [];
      return [[name, isRecord(value) && isRecord(old) ? cutTo(value, old) : old]];
    }),
  );
}
