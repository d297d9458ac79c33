import { Fragment, useState } from 'react';
import { useArchicad } from '../editorContext';
import { CopyDialog, ReadForm } from './kit/CopyDialog';
import { TextRow } from './kit/formFields';
import { useManagedList } from './kit/managed';
import { useEntered } from './kit/useEntered';
import { projectNotes } from './projectChoices';
import { changedNotes, readProjectNotes } from './projectInfo';

export function ProjectNotesDialog() {
  const { src } = useArchicad();
  const answer = useManagedList(src, () => readProjectNotes(src));
  const [typed, setTyped] = useEntered<Readonly<Record<string, string>>>('notes', {});
  /** Texts that Archicad had when the user began to replace them. */
  const [replaced, setReplaced] = useState<Readonly<Record<string, string>>>({});
  const set = answer.value ? changedNotes(answer.value, typed) : {};
  const before = Object.fromEntries(Object.keys(set).map((key) => [key, answer.value?.[key] ?? '']));
  const edit = { ops: [{ op: 'ac.projectNotes' as const, set, before }], label: 'Change the Project Notes' };
  return (
    <CopyDialog
      title="Project Notes"
      note="Archicad keeps these with the project; drawings and title blocks can show them."
      className="sm:max-w-[520px]"
      edit={Object.keys(set).length > 0 ? edit : null}
      onLeft={answer.readAgain}
    >
      <ReadForm answer={answer} className="grid-cols-[110px_1fr]">
        {(read) =>
          projectNotes.map(({ value: key, label }) => {
            const now = read[key] ?? '';
            const isChanged = key in set && (replaced[key] ?? now) !== now;
            return (
              <Fragment key={key}>
                <TextRow
                  label={label}
                  lines={key === 'notes' ? 4 : 1}
                  value={typed[key] ?? now}
                  onType={(text) => {
                    setReplaced({ [key]: now, ...replaced });
                    setTyped({ ...typed, [key]: text });
                  }}
                />
                {isChanged && (
                  <p className="selectable col-start-2 whitespace-pre-line text-(--ac-orange) text-sm">
                    {now === '' ? 'Deleted in Archicad meanwhile.' : `In Archicad now: ${now}`}
                  </p>
                )}
              </Fragment>
            );
          })
        }
      </ReadForm>
    </CopyDialog>
  );
}
