export interface CommandBlockProps {
  readonly label: string;
  readonly text: string;
}

export function CommandBlock({ label, text }: CommandBlockProps) {
  return (
    <div>
      <div className="mb-1 text-2xs text-ink-3 uppercase tracking-wider">{label}</div>
      <pre className="selectable max-h-40 overflow-y-auto whitespace-pre-wrap rounded-md bg-sunken px-2.5 py-2 font-mono text-ink text-sm leading-[18px] [overflow-wrap:anywhere]">
        {text}
      </pre>
    </div>
  );
}
