import { Paperclip } from 'lucide-react';

/** Covers a chat while files are dragged over it. */
export function DropOverlay() {
  return (
    <div className="pointer-events-none absolute inset-1.5 z-20 flex animate-fade-in flex-col items-center justify-center gap-2 rounded-xl border-2 border-accent border-dashed bg-raised/90 font-medium text-accent-ink">
      <Paperclip className="size-5" />
      Drop files or folders to attach
    </div>
  );
}
