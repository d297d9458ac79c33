import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { PROJECT_TEMPLATES, STARTED_TEMPLATES } from '../../../shared/projectTemplates';
import { GlassButton } from '../../kit/controls/GlassButton';
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../kit/dialogs/Dialog';
import { prefetchTemplate, unavailableTemplates } from '../projectTemplates/availability';
import { nextTemplate } from './nextTemplate';
import { TemplateCard } from './TemplateCard';

/** Templates that need starter files. They are disabled until the service has reported which files it has. */
const STARTED_IDS: ReadonlySet<string> = new Set(STARTED_TEMPLATES.map(({ id }) => id));
const FIRST = PROJECT_TEMPLATES[0]?.id ?? '';

const STEPS: Readonly<Record<string, 1 | -1>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

export interface NewProjectDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly onCreate: (templateId: string) => void;
}

export function NewProjectDialog({ open, onOpenChange, onCreate }: NewProjectDialogProps) {
  const [unavailable, setUnavailable] = useState(STARTED_IDS);
  useEffect(() => {
    if (!open) return;
    let isWanted = true;
    void unavailableTemplates().then((ids) => isWanted && setUnavailable(ids));
    return () => {
      isWanted = false;
    };
  }, [open]);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="sm:max-w-[520px]">
        <DialogHeader>
          <DialogTitle>Create new project</DialogTitle>
          <DialogDescription>
            Choose what the new folder starts with. Starter files are empty and named after the folder.
          </DialogDescription>
        </DialogHeader>
        <TemplateChoice
          unavailable={unavailable}
          onChoose={(templateId) => {
            onOpenChange(false);
            onCreate(templateId);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

interface TemplateChoiceProps {
  readonly unavailable: ReadonlySet<string>;
  readonly onChoose: (templateId: string) => void;
}

function TemplateChoice({ unavailable, onChoose }: TemplateChoiceProps) {
  const [selected, setSelected] = useState(FIRST);
  const cards = useRef<HTMLDivElement>(null);
  useEffect(() => prefetchTemplate(selected), [selected]);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter') {
      // Submits the form. By default, Enter would only click the focused card.
      event.preventDefault();
      onChoose(selected);
      return;
    }
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    const id = nextTemplate(selected, step, unavailable);
    setSelected(id);
    cards.current?.querySelector<HTMLElement>(`[data-template="${id}"]`)?.focus();
  };
  return (
    <form
      className="contents"
      onSubmit={(event) => {
        event.preventDefault();
        onChoose(selected);
      }}
    >
      <div
        ref={cards}
        role="radiogroup"
        aria-label="Project template"
        className="flex flex-col gap-1.5"
        onKeyDown={onKeyDown}
      >
        {PROJECT_TEMPLATES.map((template) => (
          <TemplateCard
            key={template.id}
            template={template}
            selected={template.id === selected}
            unavailable={unavailable.has(template.id)}
            onSelect={() => setSelected(template.id)}
            onChoose={() => onChoose(template.id)}
          />
        ))}
      </div>
      <DialogFooter>
        <DialogClose asChild>
          <GlassButton size="sm">Cancel</GlassButton>
        </DialogClose>
        <GlassButton type="submit" size="sm" variant="primary">
          Choose folder…
        </GlassButton>
      </DialogFooter>
    </form>
  );
}
