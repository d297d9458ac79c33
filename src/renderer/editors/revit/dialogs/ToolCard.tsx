import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { GlassButton } from '../../../kit/GlassButton';
import { useRevitTools } from '../editorContext';

interface ToolCardProps {
  readonly title: string;
  readonly children: ReactNode;
}

/** What the running tool asks for, over the view that it works in. Closing it ends the tool. */
export function ToolCard({ title, children }: ToolCardProps) {
  const tools = useRevitTools();
  return (
    <div
      role="dialog"
      aria-label={title}
      className="absolute top-3 right-3 z-10 flex max-h-[calc(100%-1.5rem)] flex-col overflow-y-auto rounded-lg border border-line bg-raised text-sm shadow-lg"
    >
      <div className="flex items-center justify-between border-line border-b py-1 pr-1 pl-3">
        <span className="font-medium">{title}</span>
        <GlassButton
          variant="ghost"
          size="icon"
          className="size-6"
          title="Close (Esc)"
          aria-label="Close"
          onClick={() => tools.stop('exit')}
        >
          <X aria-hidden="true" />
        </GlassButton>
      </div>
      {children}
    </div>
  );
}

interface FooterProps {
  readonly isSending: boolean;
  /** A note beside the button. */
  readonly children: ReactNode;
}

/** Its OK is the tool's own. */
export function ToolCardFooter({ isSending, children }: FooterProps) {
  const tools = useRevitTools();
  return (
    <div className="flex items-center gap-3 border-line border-t px-3 py-2">
      <p className="w-0 flex-1 text-ink-3 text-xs">{children}</p>
      <GlassButton size="sm" variant="primary" disabled={isSending} onClick={() => tools.command('place.ok')}>
        OK
      </GlassButton>
    </div>
  );
}
