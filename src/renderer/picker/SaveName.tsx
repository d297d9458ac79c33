import { type RefObject, useId } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { GlassInput } from '../kit/controls/Field';
import type { FileDialog } from './fileDialog';

export interface SaveNameProps {
  readonly dialog: StoreApi<FileDialog>;
  readonly label: string;
  readonly inputRef: RefObject<HTMLInputElement | null>;
}

export function SaveName({ dialog, label, inputRef }: SaveNameProps) {
  const name = useStore(dialog, (state) => state.name);
  const id = useId();
  return (
    <div className="flex items-center gap-3 px-4 pb-2.5">
      <label htmlFor={id} className="text-ink-2">
        {label}
      </label>
      <GlassInput
        id={id}
        ref={inputRef}
        className="flex-1"
        autoComplete="off"
        spellCheck={false}
        value={name}
        onFocus={({ target }) => {
          // Selects the name without its extension, which stays when the user types a new name.
          const dot = target.value.lastIndexOf('.');
          target.setSelectionRange(0, dot > 0 ? dot : target.value.length);
        }}
        onChange={(event) => dialog.getState().setName(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.ctrlKey || event.metaKey || event.nativeEvent.isComposing)
            return;
          event.preventDefault();
          // Pressing Enter twice must not replace a file. Only the button does.
          if (dialog.getState().replaces === null) void dialog.getState().confirm();
        }}
      />
    </div>
  );
}
