import { Check } from 'lucide-react';
import type { ProjectTemplate } from '../../../shared/projectTemplates';
import { cn } from '../../kit/cn';
import { FileIcon, FolderIcon } from '../../kit/fileIcons/FileIcon';

export interface TemplateCardProps {
  readonly template: ProjectTemplate;
  readonly selected: boolean;
  readonly unavailable: boolean;
  readonly onSelect: () => void;
  /** Called on a double click, which selects the template and confirms the dialog. */
  readonly onChoose: () => void;
}

export function TemplateCard({ template, selected, unavailable, onSelect, onChoose }: TemplateCardProps) {
  const { id, title, description, files } = template;
  const extensions = files.map((extension) => `.${extension}`).join(' ');
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native radio button can't hold this card
    <button
      type="button"
      role="radio"
      aria-checked={selected}
      tabIndex={selected ? 0 : -1}
      data-template={id}
      disabled={unavailable}
      className={cn(
        'flex w-full items-center gap-3 rounded-lg border p-2.5 text-left transition-colors disabled:opacity-50',
        selected ? 'border-line-strong bg-selected' : 'not-disabled:hover:bg-hover',
      )}
      onClick={onSelect}
      onDoubleClick={onChoose}
    >
      <span className="flex h-9 w-13 shrink-0 items-center justify-center gap-0.5 rounded-md bg-sunken text-ink-3">
        {files.length === 0 && <FolderIcon className="size-5" />}
        {files.map((extension) => (
          <FileIcon key={extension} ext={extension} className="size-5" />
        ))}
      </span>
      <span className="min-w-0 flex-1">
        <span className="block font-medium">{title}</span>
        <span className={cn('block truncate text-sm', selected ? 'text-ink-2' : 'text-ink-3')}>
          {unavailable ? 'Template not available yet' : [description, extensions].filter(Boolean).join(' · ')}
        </span>
      </span>
      <span
        aria-hidden="true"
        className={cn(
          'flex size-4.5 shrink-0 items-center justify-center rounded-full border',
          selected ? 'border-transparent bg-strong text-on-strong' : 'border-line-strong',
        )}
      >
        {selected && <Check className="size-3" strokeWidth={3} />}
      </span>
    </button>
  );
}
