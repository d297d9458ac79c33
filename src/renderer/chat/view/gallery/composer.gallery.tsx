import { useState } from 'react';
import { Composer } from '../composer/Composer';
import type { ComposerProps } from '../composer/composerProps';
import './sampleCatalogs';

const nothing = () => undefined;

function Sample(props: Partial<ComposerProps>) {
  const [draft, setDraft] = useState(props.draft ?? '');
  return (
    <Composer
      attachments={[]}
      tools={{ web_search: false, computer_use: false, image_generation: false }}
      model={null}
      effort={null}
      sending={false}
      running={false}
      onAddPaths={nothing}
      onRemoveAttachment={nothing}
      onToolsChange={nothing}
      onModelChange={nothing}
      onSubmit={nothing}
      onCancel={nothing}
      {...props}
      draft={draft}
      onDraftChange={setDraft}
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
