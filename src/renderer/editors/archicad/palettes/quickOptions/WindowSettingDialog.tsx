import { useEffect, useState } from 'react';
import { cn } from '../../../../kit/cn';
import { Dialog, DialogDescription } from '../../../../kit/dialogs/Dialog';
import { ArchicadDialog, DialogButton, DialogFooter, DialogTitleBar } from '../../chrome/dialogKit';
import { ChosenIcon } from '../../chrome/icons/controls';
import { useArchicad } from '../../editorContext';
import {
  applyWindowSetting,
  type SettingChoices,
  type WindowSettingId,
  windowSettingOf,
} from './windowSettings';

/** Creates a dialog for choosing a setting of Archicad's window from a list. */
export const windowSettingDialog = (setting: WindowSettingId) => () => <Choices id={setting} />;

function Choices({ id }: { readonly id: WindowSettingId }) {
  const { src, store } = useArchicad();
  const { closeDialog } = store.getState();
  const setting = windowSettingOf(id);
  const { label, note, load } = setting;
  const [known, setKnown] = useState<SettingChoices | 'reading' | null>('reading');
  const [selected, setSelected] = useState<string | null>(null);
  useEffect(() => {
    let isOpen = true;
    void load(src)
      .catch(() => null)
      .then((answer) => {
        if (!isOpen) return;
        setKnown(answer);
        setSelected(answer?.current ?? null);
      });
    return () => {
      isOpen = false;
    };
  }, [src, load]);

  const { choices = [], current = null } = known === 'reading' || !known ? {} : known;
  const chosen = choices.find(({ value }) => value === selected);
  const apply = (choice = chosen) => {
    if (!choice) return;
    closeDialog();
    applyWindowSetting(store, setting, choice);
  };
  const status =
    known === 'reading' ? 'Reading Archicad…' : known ? 'None in this project.' : 'Archicad did not answer.';
  return (
    <Dialog open onOpenChange={closeDialog}>
      <ArchicadDialog className="sm:max-w-[407px]">
        <DialogTitleBar title={label} />
        <div className="flex min-h-0 flex-col gap-2 p-3">
          <DialogDescription className="text-sm">
            {note ?? "Archicad's window for this tab."}
          </DialogDescription>
          <div
            role="listbox"
            aria-label={label}
            className="flex max-h-[343px] flex-col overflow-y-auto rounded-[6px] border border-(--ac-field-edge) bg-(--ac-field) p-1"
          >
            {choices.length === 0 && <p className="px-2 py-1 text-(--ac-text-3)">{status}</p>}
            {choices.map((choice) => (
              <button
                key={choice.value}
                type="button"
                role="option"
                aria-selected={choice.value === selected}
                className={cn(
                  'focus-inset flex h-6 shrink-0 items-center gap-1.5 rounded-[5px] px-1.5 text-left',
                  choice.value === selected ? 'bg-(--ac-selected)' : 'hover:bg-(--ac-hover)',
                )}
                onClick={() => setSelected(choice.value)}
                onDoubleClick={() => apply(choice)}
              >
                <ChosenIcon className={cn('shrink-0', choice.value !== current && 'invisible')} />
                <span className="truncate">{choice.label}</span>
              </button>
            ))}
          </div>
        </div>
        <DialogFooter>
          <DialogButton onClick={closeDialog}>Cancel</DialogButton>
          <DialogButton primary disabled={!chosen || selected === current} onClick={() => apply()}>
            Apply
          </DialogButton>
        </DialogFooter>
      </ArchicadDialog>
    </Dialog>
  );
}
