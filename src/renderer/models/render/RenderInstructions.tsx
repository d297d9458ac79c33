import { ClapperboardIcon } from 'lucide-react';
import { useRef } from 'react';
import { useStore } from 'zustand';
import { pathKey } from '../../app/folders/pathKey';
import { RENDER_NOTE_LIMIT, RenderJobsStore } from '../../app/renders/RenderJobsStore';
import { GlassButton } from '../../kit/controls/GlassButton';
import { PopoverClose, PopoverContent } from '../../kit/menus/Popover';

export interface RenderInstructionsProps {
  /** Path of the model. The text is stored for each model. */
  readonly src: string;
  readonly onSubmit: () => void;
}

const COUNTED_FROM = Math.floor(RENDER_NOTE_LIMIT * 0.8);

export function RenderInstructions({ src, onSubmit }: RenderInstructionsProps) {
  const note = useStore(RenderJobsStore, ({ notes }) => notes[pathKey(src)] ?? '');
  const field = useRef<HTMLTextAreaElement>(null);
  const isMac = dolva.platform === 'darwin';
  return (
    <PopoverContent
      aria-label="Render instructions"
      align="end"
      sideOffset={6}
      className="w-85 max-w-[calc(100vw-16px)]"
      onOpenAutoFocus={(event) => {
        event.preventDefault();
        field.current?.focus();
        field.current?.setSelectionRange(note.length, note.length);
      }}
    >
      <label className="block font-medium text-sm">
        Render instructions
        <textarea
          ref={field}
          rows={4}
          maxLength={RENDER_NOTE_LIMIT}
          value={note}
          placeholder="Dusk after rain, warm light in the windows, wet asphalt…"
          className="field mt-1.5 block w-full resize-none px-2.5 py-2 font-normal text-base"
          onChange={(event) => RenderJobsStore.getState().setNote(src, event.target.value)}
          onKeyDown={({ key, metaKey, ctrlKey, nativeEvent }) => {
            const isSubmit = key === 'Enter' && (isMac ? metaKey : ctrlKey);
            if (isSubmit && !nativeEvent.isComposing) onSubmit();
          }}
        />
      </label>
      <div className="mt-2 flex items-center gap-2">
        <span className="min-w-0 flex-1 truncate text-ink-3 text-xs tabular-nums">
          {note.length >= COUNTED_FROM
            ? `${note.length} / ${RENDER_NOTE_LIMIT}`
            : `${isMac ? '⌘' : 'Ctrl'} + Enter to render`}
        </span>
        <PopoverClose asChild>
          <GlassButton size="xs">Cancel</GlassButton>
        </PopoverClose>
        <GlassButton size="xs" variant="primary" onClick={onSubmit}>
          <ClapperboardIcon aria-hidden="true" /> Render
        </GlassButton>
      </div>
    </PopoverContent>
  );
}
