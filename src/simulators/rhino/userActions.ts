import type { Action, Fields } from '../frame/program';
import { itemsOf, numberOf, textOf, textsOf } from '../frame/values';
import type { Document } from './Document';
import { scaling, translation } from './matrix';
import { openDocument } from './openDocument';
import { runBatch } from './operations/runBatch';
import type { Rhino } from './Rhino';
import { layerPath } from './records';
import { runCommand, saveDocument } from './routes/edits';
import { transformed } from './shapes';

/**
 * Returns the ids of objects, which are given by their ids or names. Several objects can share a name, such
 * as the pieces of a wall.
 */
export function idsNamed({ state }: Document, names: unknown): readonly string[] {
  return (Array.isArray(names) ? names : [names]).flatMap((name) => {
    if (state.objects.has(textOf(name))) return [textOf(name)];
    const found = [...state.objects.values()].filter((thing) => thing.name === name).map(({ id }) => id);
    if (found.length === 0) throw new Error(`there is no object "${String(name)}"`);
    return found;
  });
}

/** Returns the actions that a user can perform in Rhino. */
export function userActions(rhino: Rhino): Readonly<Record<string, Action>> {
  const document = () => rhino.document;
  /** Runs an operation of the API, but as a change by Rhino's own user. */
  const run = (label: string, operation: Fields) => {
    const { results, set } = runBatch(document(), { label, operations: [operation] }, 'rhino');
    rhino.tellOfChange(document(), set);
    return results[0];
  };
  const layerNamed = (name: unknown): string => {
    const { state } = document();
    const layer = state.layers.find(({ id, name: own }) =>
      [id, own, layerPath(state, id)].includes(textOf(name)),
    );
    if (!layer) throw new Error(`there is no layer "${String(name)}"`);
    return layer.id;
  };

  return {
    ...rhino.events.actions,
    elements: () =>
      [...document().state.objects.values()].map(({ id, name, shape, layer }) => ({
        id,
        name,
        kind: shape.kind,
        layer: layerPath(document().state, layer),
      })),
    /** Moves objects by a distance in metres, as in all simulated programs. */
    move: ({ ids, by }) => {
      const [x, y, z] = itemsOf(by);
      const units = (length: unknown) => numberOf(length) / document().state.units.scale;
      const matrix = translation([units(x), units(y), units(z)]);
      return run('Move', { op: 'rh.transform', ids: idsNamed(document(), ids), matrix });
    },
    delete: ({ ids }) => run('Delete', { op: 'rh.delete', ids: idsNamed(document(), ids) }),
    /** Sets attributes, named as in the API. */
    set: ({ ids, ...set }) => run('Properties', { op: 'rh.attributes', ids: idsNamed(document(), ids), set }),
    draw: ({ kind = 'box', ...fields }) => {
      const corners = kind === 'box' ? { min: [0, -6000, 0], max: [2000, -4000, 1000] } : {};
      return run(`Create ${textOf(kind)}`, { op: 'rh.create', kind, ...corners, ...fields });
    },
    layer: ({ name, rename, ...changes }) =>
      run('Layer', {
        op: 'rh.layer.update',
        id: layerNamed(name),
        ...(rename !== undefined && { name: rename }),
        ...changes,
      }),
    /** Edits a block by scaling its contents. Rhino doesn't report its instances as changed. */
    block: ({ name, scale }) => {
      const { state } = document();
      const matrix = scaling(numberOf(scale, 2));
      const blocks = state.blocks.map((block) =>
        block.name === name
          ? { ...block, shapes: block.shapes.map((shape) => transformed(shape, matrix)) }
          : block,
      );
      rhino.tellOfChange(document(), document().change('BlockEdit', 'rhino', { ...state, blocks }));
    },
    /** Runs any other operation of the API. */
    run: (operation) => run(textOf(operation.op), operation),
    /**
     * Changes the unit, given by its name and its length in metres. The objects keep their real size, unless
     * the user declined to scale them.
     */
    units: ({ name, scale, isScaled = true }) => {
      const { state } = document();
      const units = { name: textOf(name), scale: numberOf(scale, 1) };
      const factor = state.units.scale / units.scale;
      const matrix = [factor, 0, 0, 0, 0, factor, 0, 0, 0, 0, factor, 0, 0, 0, 0, 1];
      const scaled = [...state.objects].map(
        ([id, thing]) => [id, { ...thing, shape: transformed(thing.shape, matrix) }] as const,
      );
      const objects = isScaled === true ? new Map(scaled) : state.objects;
      const next = { ...state, units, objects };
      rhino.tellOfChange(document(), document().change('Units', 'rhino', next));
    },
    undo: () => rhino.tellOfChange(document(), document().undo('rhino')),
    redo: () => rhino.tellOfChange(document(), document().redo('rhino')),
    save: () => saveDocument(rhino, document()),
    select: ({ ids }) => rhino.select(document(), textsOf(ids).length > 0 ? idsNamed(document(), ids) : []),
    type: ({ script }) => runCommand(rhino, document(), textOf(script)),
    enter: () => {
      if (rhino.command.active) rhino.endCommand([]);
    },
    dialog: ({ title }) => {
      if (title === null) rhino.endCommand([]);
      else rhino.startCommand(textOf(title, 'Options'), '', 'dialog', true);
    },
    busy: ({ seconds }) => {
      rhino.busyUntil = Date.now() + numberOf(seconds, 10) * 1000;
    },
    token: ({ token }) => {
      rhino.token = token === null ? null : textOf(token, 'another');
    },
    /** Sets the version and the protocol of the plug-in. */
    plugin: ({ protocol, version }) => {
      rhino.protocol = numberOf(protocol, rhino.protocol);
      rhino.version = textOf(version, rhino.version);
    },
    'cut-lists': ({ most }) => {
      rhino.maxEventIds = numberOf(most, 1);
    },
    'forget-listeners': () => rhino.forgetSubscribers(),
    /** Discards unsaved changes, all subscriptions, and the responses to earlier batches. */
    restart: () => {
      const { path } = document();
      rhino.forgetSubscribers();
      rhino.responses.clear();
      rhino.close(document());
      return { serial: openDocument(rhino, path).serial };
    },
    close: () => rhino.close(document()),
    open: ({ path }) => ({ serial: openDocument(rhino, textOf(path)).serial }),
  };
}
