import type { Action } from '../frame/program';
import { itemsOf, numberOf, textOf } from '../frame/values';
import type { ChangeSet, Document } from './Document';
import type { Element } from './elements';
import { runBatch } from './operations/runBatch';
import { withParameter } from './parameters';
import type { Revit } from './Revit';
import { activateView, openDocument, saveDocument } from './routes/program';

/** Returns an element by its id, its mark or its name. */
export function elementNamed(document: Document, name: unknown): Element {
  const all = [...document.elements.values()];
  const found =
    document.elements.get(Number(name)) ??
    all.find(({ values }) => values.ALL_MODEL_MARK === name) ??
    all.find((element) => element.name === name);
  if (!found) throw new Error(`there is no element "${String(name)}"`);
  return found;
}

/** Returns the actions that a user can perform in Revit. */
export function userActions(revit: Revit): Readonly<Record<string, Action>> {
  const document = () => revit.document;
  const named = (ids: unknown) =>
    (Array.isArray(ids) ? ids : [ids]).map((id) => elementNamed(document(), id));
  const notified = (set: ChangeSet | null) => revit.tellOfChange(document(), set);
  /** Runs an operation of the API, but as a change by Revit's own user. */
  const run = (operation: object, transaction: string) => {
    const { set } = runBatch(document(), { operations: [operation] }, { name: transaction, source: 'revit' });
    return notified(set);
  };
  const update = (ids: unknown, changes: object, transaction: string) =>
    run({ op: 'revit.update', element_ids: named(ids).map(({ id }) => id), changes }, transaction);

  return {
    ...revit.events.actions,
    elements: () =>
      [...document().elements.values()].map(({ id, category, name, values, level }) => ({
        id,
        category,
        level,
        name: name || values.ALL_MODEL_MARK,
      })),
    move: ({ ids, by }) => {
      const [x, y, z] = itemsOf(by);
      return update(ids, { move: { by: [numberOf(x), numberOf(y), numberOf(z)] } }, 'Move');
    },
    /** Sets parameters, given by their built-in names. */
    set: ({ ids, ...values }) => update(ids, { set: values }, 'Modify element attributes'),
    rename: ({ ids, to }) =>
      notified(
        document().change('Rename', 'revit', () => {
          for (const element of named(ids)) {
            document().put(withParameter(document(), element, nameKeyOf(element), textOf(to)));
          }
        }),
      ),
    /** Renames a type, given by its name, and changes its dimensions. */
    type: ({ type, to, ...dims }) => {
      const known = document().types.find(({ name }) => name === type);
      if (!known) throw new Error(`there is no type "${String(type)}"`);
      const sizes = Object.entries(dims).map(([name, size]) => [name, numberOf(size)]);
      const changed = {
        ...known,
        name: textOf(to, known.name),
        dims: { ...known.dims, ...Object.fromEntries(sizes) },
      };
      return notified(document().change('Edit Type', 'revit', () => document().putType(changed)));
    },
    /** Changes a view: its hidden elements, its scale, its phase, or the sheet that contains it. */
    'change-view': ({ name, hide, scale, phase, sheet }) => {
      const view = document().elements.get(viewNamed(document(), name));
      if (view?.shape.kind !== 'view') return null;
      const { sheet: placedOn, ...shape } = view.shape;
      const on = typeof sheet === 'string' ? elementNamed(document(), sheet).id : placedOn;
      const changed = {
        ...view,
        values: { ...view.values, ...(typeof phase === 'number' && { VIEW_PHASE: phase }) },
        shape: {
          ...shape,
          scale: numberOf(scale, shape.scale),
          ...(hide !== undefined && { hidden: named(hide).map(({ id }) => id) }),
          ...(on !== undefined && sheet !== null && { sheet: on }),
        },
      };
      return notified(document().change('View', 'revit', () => document().put(changed)));
    },
    delete: ({ ids }) => {
      const element_ids = named(ids).map(({ id }) => id);
      return run({ op: 'revit.delete', element_ids, cascade: 'allow' }, 'Delete Selection');
    },
    /** Creates an element from the same fields as the API's create operation. */
    draw: ({ kind = 'Wall', ...data }) => {
      const [level] = document().levels();
      const fields = { level: { id: level?.id }, line: { a: [1, -5], b: [4, -5] }, ...data };
      return run({ op: 'revit.create', key: 'drawn', kind, data: fields }, `Create ${textOf(kind)}`);
    },
    undo: () => notified(document().undo('revit')),
    redo: () => notified(document().redo('revit')),
    save: () => saveDocument(revit, document(), false),
    sync: () => saveDocument(revit, document(), document().isWorkshared),
    share: ({ shared = true }) => {
      document().isWorkshared = shared === true;
    },
    view: ({ name }) => activateView(revit, document(), viewNamed(document(), name)),
    dialog: ({ title }) => {
      revit.dialog = title === null ? null : textOf(title, 'Save Project');
    },
    /**
     * Makes Revit busy. `since` is the number of seconds for which it has already been busy: after more than
     * 20 s, clients report a long task.
     */
    busy: ({ seconds, since }) => {
      revit.busyFrom = Date.now() - numberOf(since) * 1000;
      revit.busyUntil = Date.now() + numberOf(seconds, 10) * 1000;
    },
    token: ({ token }) => {
      revit.token = token === null ? null : textOf(token, 'another');
    },
    bridge: ({ phase, cutsExactly }) => {
      revit.phase = numberOf(phase, revit.phase);
      revit.cutsExactly = typeof cutsExactly === 'boolean' ? cutsExactly : revit.cutsExactly;
    },
    'cut-lists': ({ most }) => {
      revit.maxEventIds = numberOf(most, 1);
    },
    'forget-listeners': () => revit.forgetSubscribers(),
    'roll-back': ({ times }) => {
      revit.batchesToRollBack = numberOf(times, 1);
    },
    /** Discards unsaved changes, all subscriptions, and the responses to earlier batches. */
    restart: () => {
      const { path } = document();
      revit.forgetSubscribers();
      revit.responses.clear();
      revit.close(document());
      openDocument(revit, path);
    },
    close: () => revit.close(document()),
    open: ({ path }) => {
      const { serial } = openDocument(revit, textOf(path));
      return { serial };
    },
  };
}

const nameKeyOf = ({ shape }: Element): string => {
  if (shape.kind === 'view') return 'VIEW_NAME';
  return shape.kind === 'room' ? 'ROOM_NAME' : 'DATUM_TEXT';
};

function viewNamed(document: Document, name: unknown): number {
  const view = document.views().find((known) => known.name === name || known.id === name);
  if (!view) throw new Error(`there is no view "${String(name)}"`);
  return view.id;
}
