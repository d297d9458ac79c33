import { useRef } from 'react';
import { toast } from 'sonner';
import { useTypedText } from '../../kit/useTypedText';
import { useRhinoState } from '../editorContext';
import { RhinoPanelBody, RhinoPanelTitle } from '../sidebar/kit/frame';
import { KeyedText } from '../sidebar/kit/KeyedText';
import { useNewKey } from '../sidebar/kit/useNewKey';
import { useRhinoPanelData } from '../sidebar/useRhinoPanelData';
import { LivePanel } from './LivePanel';
import { mergeText } from './mergeText';
import { AddByName } from './RhinoNamedList';

export function RhinoNotesPanel() {
  const { data, changeBy, setTyping } = useRhinoPanelData('notes');
  const before = data?.text ?? '';
  const { field } = useTypedText<HTMLTextAreaElement>(before, (typed) =>
    changeBy('Notes', (now) => [{ op: 'rh.notes', text: mergeText(before, typed, now.text) }]),
  );
  return (
    <LivePanel title="Notes" data={data}>
      <textarea
        aria-label="Notes"
        className="field m-1 min-h-0 flex-1 resize-none px-2 py-1.5 text-sm"
        {...field}
        disabled={!data || data.locked}
        onFocus={() => setTyping(true)}
        onBlur={() => {
          setTyping(false);
          field.onBlur();
        }}
      />
    </LivePanel>
  );
}

export function RhinoDocumentTextPanel() {
  const { data, change, changeBy } = useRhinoPanelData('document_text');
  const keys = data?.map(({ key }) => key) ?? [];
  const { newKey, rows, add: showNew, drop } = useNewKey('document', keys);
  const lastEdit = useRef<Promise<unknown>>(Promise.resolve());
  /** Texts that were written here. `data` may not contain them yet. */
  const written = useRef(new Map<string, string>());

  /**
   * Runs an edit after all earlier ones. Otherwise a text could reach Rhino before its new key, or after the key was
   * removed.
   */
  function inOrder<Result>(edit: () => Promise<Result>): Promise<Result> {
    const result = lastEdit.current.then(edit);
    lastEdit.current = result;
    return result;
  }

  function add(key: string, isByKeyboard: boolean): void {
    if (keys.includes(key)) {
      toast.message(`The key “${key}” exists already.`);
      return;
    }
    const adding = inOrder(() =>
      changeBy('Document text', (now) =>
        now.some((text) => text.key === key) ? null : [{ op: 'rh.doctext', set: { [key]: '' } }],
      ),
    );
    showNew(key, isByKeyboard, adding);
  }

  /** Replaces a text, unless somebody else has changed it in Rhino since it was shown here. */
  const write = (key: string, before: string, text: string): Promise<boolean> =>
    inOrder(() =>
      changeBy('Document text', (now) => {
        const current = now.find((each) => each.key === key)?.value ?? before;
        const isKnown = current === before || current === written.current.get(key);
        if (isKnown) written.current.set(key, text);
        return isKnown ? [{ op: 'rh.doctext', set: { [key]: text } }] : null;
      }),
    );

  function remove(key: string): void {
    drop();
    void inOrder(() => change('Document text', [{ op: 'rh.doctext', remove: [key] }]));
  }

  const texts = data && newKey !== null ? [...data, { key: newKey, value: '' }] : data;
  return (
    <LivePanel title="Document User Text" data={data}>
      <AddByName title="Add a key" placeholder="Key" onSubmit={add} />
      <RhinoPanelBody>
        <div ref={rows}>
          {texts?.map(({ key, value }) => (
            <KeyedText
              key={key}
              name={key}
              value={value}
              onCommit={(text) => write(key, value, text)}
              onRemove={() => remove(key)}
            />
          ))}
        </div>
      </RhinoPanelBody>
    </LivePanel>
  );
}

/** Shows the history of Rhino, or that of this tab if the document is not open in Rhino. */
export function RhinoHistoryPanel() {
  const { data } = useRhinoPanelData('history');
  const tabHistory = useRhinoState(({ history }) => history);
  return (
    <>
      <RhinoPanelTitle>Command History</RhinoPanelTitle>
      <pre className="selectable min-h-0 flex-1 overflow-y-auto whitespace-pre-wrap break-words px-2 font-mono text-xs">
        {data ?? tabHistory.map(({ text }) => text).join('\n')}
      </pre>
    </>
  );
}
