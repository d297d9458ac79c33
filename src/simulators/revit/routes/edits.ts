import { setTimeout as wait } from 'node:timers/promises';
import type { BridgeRequest } from '../../frame/bridge';
import { numberOf, recordOf, textOf } from '../../frame/values';
import type { Document } from '../Document';
import { runBatch, staleness } from '../operations/runBatch';
import type { Revit } from '../Revit';
import { documentIn, type Route, write } from './route';

/** Time in ms until Revit carries out an undo or redo. It responds to the request before that. */
const IDLE_MS = 30;

function edit(revit: Revit, request: BridgeRequest) {
  const document = documentIn(revit, request);
  const key = textOf(request.body.key);
  const before = revit.responses.get(key);
  if (before) return { ...before, replayed: true };
  const revision_before = document.revision;
  if (revit.batchesToRollBack > 0) {
    revit.batchesToRollBack -= 1;
    const warnings = ['Revit took the change back'];
    return { applied: false, results: [], warnings, revision_before, revision_after: revision_before };
  }
  const { results, set } = runBatch(document, request.body);
  revit.tellOfChange(document, set);
  const reply = {
    applied: true,
    replayed: false,
    results,
    warnings: [],
    revision_before,
    revision_after: document.revision,
  };
  if (set && key !== '') revit.responses.set(key, reply);
  return reply;
}

const step = (kind: 'undo' | 'redo') => (revit: Revit, request: BridgeRequest) => {
  const document = documentIn(revit, request);
  const { steps, expected } = request.body;
  const { revision } = recordOf(expected);
  // Without this check, Revit might undo a change that someone else made in the meantime.
  if (typeof revision === 'string' && revision !== document.revision) throw staleness(document, revision);
  const posted = kind === 'undo' ? document.canUndo : document.canRedo;
  if (posted) void takeSteps(revit, document, kind, numberOf(steps, 1));
  return { posted, revision_before: document.revision };
};

async function takeSteps(revit: Revit, document: Document, kind: 'undo' | 'redo', steps: number) {
  await wait(IDLE_MS);
  for (let count = 0; count < steps; count += 1) {
    revit.tellOfChange(document, document[kind]('revit'));
  }
}

export const editRoutes: Readonly<Record<string, Route>> = {
  ops: write(edit),
  undo: write(step('undo')),
  redo: write(step('redo')),
};
