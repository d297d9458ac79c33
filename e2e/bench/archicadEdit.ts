import { randomUUID } from 'node:crypto';
import { elementGuids, elementsOf, tapirCall } from '../../src/main/archicad/bridge';
import { createArchicadEditing } from '../../src/main/archicad/edits/edits';
import { createArchicadInstances } from '../../src/main/archicad/instances';
import { createArchicadJournals } from '../../src/main/archicad/journal/journals';
import { testFacts } from '../../src/main/archicad/testing/facts';
import { alternate, type Figure, timed } from './figure';
import { withSimulated } from './simulatedProgram';

const ELEMENTS = 10_000;
const STAMPS_AT_ONCE = 5000;

export const archicadEdit: Figure = {
  name: 'A wall moved by the editor in an Archicad project of 10,000 elements, until its outcome',
  baseline: 'the bare commands that it consists of',
  atMost: 1.4,
  measure: () =>
    withSimulated('archicad', 'Large.pln', ELEMENTS, async ({ port, home, path }) => {
      const facts = testFacts({ home });
      const instances = createArchicadInstances(facts, [port]);
      const journals = createArchicadJournals(facts, instances);
      const journal = await journals.acquireJournal(path, 'viewer');
      await journal.reconnect();
      const edits = createArchicadEditing(facts, {
        instances,
        journals,
        // No plan is open.
        plans: { noteCreatedElements: () => {} },
        live: {
          noteArchicadStoriesEdited: () => {},
          noteArchicadAttributesEdited: () => {},
          archicadViewerWatching: () => true,
          onArchicadWatched: () => () => {},
        },
      });
      const ask = (command: string, parameters?: object) => tapirCall(port, command, { ...parameters });
      const listed = elementGuids((await ask('GetAllElements')).elements);
      const [wall = ''] = elementGuids((await ask('GetElementsByType', { elementType: 'Wall' })).elements);
      const elements = elementsOf([wall]);

      const edit = async () => {
        const operations = [{ op: 'ac.move', ids: [wall], by: [0.1, 0, 0] }] as const;
        const request = { key: randomUUID(), label: 'Move', expected: { revision: null }, operations };
        const { status } = await edits.runArchicadOps(path, request);
        if (status !== 'ok') throw new Error(`the edit is ${status}`);
      };
      let { stateId } = await ask('CaptureElementState', { type: 'ModificationStamp' });
      const bare = async () => {
        await ask('GetProjectInfo');
        await ask('GetCurrentWindowType');
        await ask('GetDetailsOfElements', { elements, fields: ['type'] });
        const moveVector = { x: 0.1, y: 0, z: 0 };
        await ask('MoveElements', {
          elementsWithMoveVectors: elements.map((each) => ({ ...each, moveVector })),
        });
        const { stateId: toStateId } = await ask('CaptureElementState', { type: 'ModificationStamp' });
        await ask('GetElementChangesSince', { stateId, toStateId });
        await ask('ReleaseElementState', { stateId });
        stateId = toStateId;
        await ask('GetAllElements');
        for (let start = 0; start < listed.length; start += STAMPS_AT_ONCE) {
          const some = elementsOf(listed.slice(start, start + STAMPS_AT_ONCE));
          await ask('GetModificationStampsOfElements', { elements: some, maxCount: STAMPS_AT_ONCE });
        }
        await ask('GetHierarchicalElementOwners', { elements, ownerMode: 'root' });
      };
      await edit();
      await bare();
      const times = await alternate(
        25,
        () => timed(edit),
        () => timed(bare),
      );
      await journals.stopAllJournals();
      return times;
    }),
};
