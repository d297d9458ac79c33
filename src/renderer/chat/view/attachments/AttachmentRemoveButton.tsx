import { X } from 'lucide-react';

/** Removes an attachment. Visible at the corner of a chip while the pointer or the focus is there. */
export function AttachmentRemoveButton({ onClick }: { readonly onClick: () => void }) {
  return (
    <button
      type="button"
      aria-label="Remove attachment"
      className="-top-1.5 -right-1.5 absolute grid size-5 place-items-center rounded-full border bg-raised text-ink-2 opacity-0 shadow-sm transition-opacity hover:text-ink focus-visible:opacity-100 group-hover/chip:opacity-100"
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      <X className="size-3" />
    </button>
  );
}
