import { useState } from 'react';
import { NO_TOOLS } from '../../client/session/sessionRecords';
import { Composer } from '../composer/Composer';
import type { ComposerProps } from '../composer/composerProps';
import { VoiceRecordingBar } from '../voice/VoiceRecordingBar';
import './sampleCatalogs';

const nothing = () => undefined;
const later = async () => undefined;

const LEVELS = Array.from({ length: 50 }, (_, at) => Math.abs(Math.sin(at / 3)) * Math.min(1, at / 30));
const PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"><path fill="#8fb0cf" d="M0 0h4v3H0z"/><path fill="#5d6b52" d="M0 2h4v1H0z"/><path fill="#d8d2c4" d="M1 2V1l1-.5 1 .5v1z"/></svg>',
)}`;

function Sample(props: Partial<ComposerProps>) {
  const [draft, setDraft] = useState(props.draft ?? '');
  const [tools, setTools] = useState(NO_TOOLS);
  const [commands, setCommands] = useState<readonly string[]>([]);
  return (
    <Composer
      attachments={[]}
      model={null}
      effort={null}
      sending={false}
      running={false}
      onAddPaths={nothing}
      onRemoveAttachment={nothing}
      onModelChange={nothing}
      onTranscript={nothing}
      onSubmit={nothing}
      onCancel={nothing}
      {...props}
      {...{ draft, tools, commands }}
      onDraftChange={setDraft}
      onToolsChange={setTools}
      onCommandsChange={setCommands}
    />
  );
}

const file = (name: string, more: Partial<ComposerProps['attachments'][number]> = {}) =>
  ({
    id: name,
    name,
    local_path: `/Users/mara/Projects/Lindenhof/${name}`,
    kind: 'file',
    size: 48_200,
    mime: null,
    ext: name.split('.').at(-1) ?? '',
    status: 'pending',
    ...more,
  }) as const;

export default {
  'Empty, written, and with files': () => (
    <div className="flex items-start gap-6">
      <div className="w-79">
        <Sample />
      </div>
      <div className="w-99">
        <Sample draft={'Compare the two schedules.\nTell me which doors changed.'} />
      </div>
      <div className="w-99">
        <Sample
          attachments={[
            file('Doors ground floor.xlsx', { status: 'uploading' }),
            file('Exchange', { kind: 'folder', size: null }),
            file('Fire protection concept with annexes A to F.pdf', { status: 'error', error: 'Too large' }),
          ]}
        />
      </div>
    </div>
  ),
  'With what was picked for it': () => (
    <div className="flex items-start gap-6">
      <div className="w-79">
        <Sample
          activeCommands={['door-schedule', 'gone']}
          onRemoveActiveCommand={nothing}
          attachments={[
            file('Villa.ifc', {
              kind: 'elements',
              elements: {
                model_path: '/Users/mara/Villa.ifc',
                model_name: 'Villa',
                view: '3d',
                items: [{ id: '1', name: 'Door 12' }],
              },
            }),
            file('Brief.docx', {
              kind: 'excerpt',
              excerpt: {
                source_name: 'Brief.docx',
                locator: 'Page 2',
                text: 'All doors to the stairs close by themselves within five seconds.',
              },
            }),
            file('Site.jpg', { kind: 'image', preview: PICTURE }),
            file('Court.jpg', { kind: 'image', preview: PICTURE, status: 'uploading' }),
          ]}
        />
      </div>
      {(['recording', 'transcribing'] as const).map((state) => (
        <div key={state} className="@container w-99 rounded-2xl border bg-field">
          <VoiceRecordingBar
            canSend
            voice={{ state, levels: LEVELS, finish: later, cancel: nothing, leave: nothing }}
          />
        </div>
      ))}
    </div>
  ),
  'While the agent works': () => (
    <div className="flex items-start gap-6">
      <div className="w-79">
        <Sample running workers={[{ id: '1', title: 'Compare with the tender drawings' }]} />
      </div>
      <div className="w-99">
        <Sample
          running
          draft="And list the windows, too."
          queue={[
            {
              id: '1',
              message: 'Then do the same for the first floor, and tell me what it costs.',
              attachmentCount: 0,
            },
            { id: '2', message: '', attachmentCount: 2 },
          ]}
        />
      </div>
      <div className="w-99">
        <Sample disabled draft="Nobody can change this." />
      </div>
    </div>
  ),
};
