import { Plus } from 'lucide-react';
import { useState } from 'react';
import { toast } from 'sonner';
import { isAccepted } from '../../../kit/edits/outcome';
import { useRhino, useRhinoState } from '../../editorContext';
import { RhinoIconButton, RhinoPanelToolbar } from '../../sidebar/kit/frame';
import { KeyedText } from '../../sidebar/kit/KeyedText';
import { NameInput } from '../../sidebar/kit/NameInput';
import { PanelSearch } from '../../sidebar/kit/PanelSearch';
import { useNewKey } from '../../sidebar/kit/useNewKey';
import { useSelectedObjects } from './useRhinoSelection';
import { userTextRows } from './userText';

export function RhinoUserTextPage() {
  const { edits } = useRhino();
  const records = useSelectedObjects();
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  const [isAdding, setAdding] = useState(false);
  const [search, setSearch] = useState('');
  const ids = records.map(({ id }) => id);
  const keys = records.flatMap(({ user_text }) => Object.keys(user_text));
  const { newKey, rows, add: showNew, drop } = useNewKey(ids.join(), keys);
  /** Adds an empty text to objects without the key. The others keep their texts. */
  function add(key: string, isByKeyboard: boolean): void {
    const without = records.filter(({ user_text }) => !Object.hasOwn(user_text, key)).map(({ id }) => id);
    if (without.length === 0) toast.message(`The key “${key}” exists already.`);
    else {
      const adding = edits.run('User text', [{ op: 'rh.usertext', ids: without, set: { [key]: '' } }]);
      showNew(key, isByKeyboard, adding.then(isAccepted));
    }
  }
  function remove(key: string): void {
    drop();
    void edits.run('User text', [{ op: 'rh.usertext', ids, remove: [key] }]);
  }
  return (
    <>
      <RhinoPanelToolbar>
        <RhinoIconButton title="Add a key" disabled={!isLive} onClick={() => setAdding(true)}>
          <Plus aria-hidden="true" />
        </RhinoIconButton>
        <PanelSearch value={search} onChange={setSearch} />
      </RhinoPanelToolbar>
      <div className="flex gap-1.5 px-2 py-0.5 text-ink-2 text-sm">
        <span className="w-26">Key</span>
        <span>Value</span>
      </div>
      {isAdding && (
        <div className="px-2 pb-1">
          <NameInput label="Key" onSubmit={add} onDone={() => setAdding(false)} />
        </div>
      )}
      <div ref={rows}>
        {userTextRows(records, search, newKey).map(({ key, value }) => (
          <KeyedText
            key={key}
            name={key}
            value={value}
            disabled={!isLive}
            onCommit={(text, since) =>
              void edits.run('User text', [{ op: 'rh.usertext', ids, set: { [key]: text } }], since)
            }
            onRemove={() => remove(key)}
          />
        ))}
      </div>
    </>
  );
}
