import { toast } from 'sonner';
import { useTypedText } from '../../kit/useTypedText';
import { useRhinoState } from '../editorContext';
import { RhinoPanelBody, RhinoPanelTitle } from '../sidebar/kit/frame';
import { KeyedText } from '../sidebar/kit/KeyedText';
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
  const write = (key: string, text: string) =>
    void change('Document text', [{ op: 'rh.doctext', set: { [key]: text } }]);
  function add(key: string): void {
    const hasKey = (texts: typeof data) => texts?.some((text) => text.key === key) === true;
    if (hasKey(data)) toast.message(`The key “${key}” exists already.`);
    else {
      void changeBy('Document text', (now) =>
        hasKey(now) ? null : [{ op: 'rh.doctext', set: { [key]: '' } }],
      );
    }
  }
  return (
    <LivePanel title="Document User Text" data={data}>
      <AddByName title="Add a key" placeholder="Key" onSubmit={add} />
      <RhinoPanelBody>
        {data?.map(({ key, value }) => (
          <KeyedText
            key={key}
            name={key}
            value={value}
            onCommit={(text) => write(key, text)}
            onRemove={() => void change('Document text', [{ op: 'rh.doctext', remove: [key] }])}
          />
        ))}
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
