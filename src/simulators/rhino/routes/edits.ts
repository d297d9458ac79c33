import { randomUUID } from 'node:crypto';
import { type BridgeRequest, Refusal } from '../../frame/bridge';
import { recordOf, textOf, textsOf } from '../../frame/values';
import type { Document } from '../Document';
import { saveDocumentFile } from '../documentFile';
import { withoutThings } from '../operations/operation';
import { runBatch } from '../operations/runBatch';
import type { Rhino } from '../Rhino';
import { COMMANDS } from '../records';
import { documentIn, type Route, write } from './route';

function edit(rhino: Rhino, request: BridgeRequest): object {
  rhino.checkIdle();
  const document = documentIn(rhino, request);
  const key = textOf(request.body.key);
  const before = rhino.responses.get(key);
  if (before) return { ...before, replayed: true };
  const { results, set } = runBatch(document, request.body, 'editor');
  rhino.tellOfChange(document, set);
  const { counter, revision } = document;
  const reply = { results, counter, revision, replayed: false };
  if (key !== '') rhino.responses.set(key, reply);
  return reply;
}

const step =
  (kind: 'undo' | 'redo') =>
  (rhino: Rhino, request: BridgeRequest): object => {
    rhino.checkIdle();
    const document = documentIn(rhino, request);
    const { session = document.session, counter = document.counter } = recordOf(request.body.expected);
    if (session !== document.session || counter !== document.counter) {
      throw new Refusal(409, 'stale', 'The model has changed in Rhino since.');
    }
    const set = rhino.tellOfChange(document, document[kind]('editor'));
    if (!set) throw new Refusal(422, 'undo_unavailable', `There is nothing to ${kind}.`);
    return { label: set.label };
  };

export async function saveDocument(rhino: Rhino, document: Document): Promise<void> {
  await saveDocumentFile(document.path, document.state);
  document.saves += 1;
  document.isModified = false;
  rhino.notify({ type: 'document', state: 'saved' }, document);
}

/**
 * Runs a command as if it was typed in the command line. Prefixes such as "_" and "-" only change how Rhino
 * runs a command, and are ignored.
 */
export function runCommand(rhino: Rhino, document: Document, script: string): string {
  rhino.checkIdle();
  const key = randomUUID();
  const typed = script.trim().replace(/^[_!\-'\s]+/, '');
  const name = COMMANDS.find((known) => known.toLowerCase() === typed.toLowerCase());
  rhino.history = [...rhino.history, `Command: ${typed}`];
  rhino.startCommand(name ?? typed, name === 'Wait' ? 'Press Enter to go on' : '', key);
  const { state, selection } = document;
  switch (name) {
    case 'Wait':
      return key;
    case 'SelAll':
      rhino.select(document, [...state.objects.keys()]);
      rhino.endCommand([`${state.objects.size} objects added to selection.`]);
      return key;
    case 'SelNone':
      rhino.select(document, []);
      rhino.endCommand([]);
      return key;
    case 'Delete':
      rhino.tellOfChange(document, document.change('Delete', 'rhino', withoutThings(state, selection)));
      rhino.endCommand([`${selection.length} objects deleted.`]);
      return key;
    default:
      rhino.endCommand([`Unknown command: ${typed}`], false);
      return key;
  }
}

export const editRoutes: Readonly<Record<string, Route>> = {
  ops: write(edit),
  undo: write(step('undo')),
  redo: write(step('redo')),
  save: write(async (rhino, request) => {
    rhino.checkIdle();
    const document = documentIn(rhino, request);
    await saveDocument(rhino, document);
    return { saved: true, revision: document.revision };
  }),
  command: write((rhino, request) => {
    const key = runCommand(rhino, documentIn(rhino, request), textOf(request.body.script));
    return { ok: true, key };
  }),
  'command/enter': write((rhino) => {
    if (rhino.command.active) rhino.endCommand(['Done.']);
    return { ok: true };
  }),
  select: write((rhino, request) => {
    const document = documentIn(rhino, request);
    const ids = textsOf(request.body.ids);
    rhino.select(document, request.body.add === true ? [...document.selection, ...ids] : ids);
    return { ok: true, selected: document.selection.length };
  }),
  // The simulator has no window in which a view or panel could be shown.
  view: write((rhino, request) => ({ ok: true, document: documentIn(rhino, request).serial })),
  'panel/open': write((rhino, request) => ({ ok: true, document: documentIn(rhino, request).serial })),
};
