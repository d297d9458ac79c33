import { wall } from './simulated/openForEditing';
import { testUndoAndRedo } from './simulated/undoAndRedo';

const ids = [wall('IW-02')];
const origin = [1, 2] as const;

testUndoAndRedo({
  'a move': [{ op: 'ac.move', ids, by: [1, 0.5, 0] }],
  'a copy by moving': [{ op: 'ac.move', ids, by: [0, 5, 0], copy: true }],
  'a turn': [{ op: 'ac.rotate', ids, origin, angle: 0.4 }],
  'a turned copy': [{ op: 'ac.rotate', ids, origin, angle: 0.4, copy: true }],
  'a mirroring': [{ op: 'ac.mirror', ids, axis: [origin, [4, 3]] }],
  'a mirrored copy': [{ op: 'ac.mirror', ids, axis: [origin, [4, 3]], copy: true }],
  'a row of copies': [{ op: 'ac.multiply', ids, count: 3, by: [0, 4, 0], distribute: true }],
  'a paste': [{ op: 'ac.paste', ids, by: [0, 4, 0], floorIndex: 1 }],
  'several at once': [
    { op: 'ac.move', ids, by: [1, 0, 0] },
    { op: 'ac.rotate', ids, origin, angle: 1 },
  ],
});
