import { ChevronDown, Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { AppInfoStore } from '../../../app/info/AppInfoStore';
import { Popover } from '../../../kit/menus/Popover';
import type { ComposerProps } from '../composer/composerProps';
import { ModelPopover } from './ModelPopover';
import { effortLabel, modelChoice } from './modelChoice';
import { PickerButton } from './PickerButton';

export type ModelPickerProps = Pick<ComposerProps, 'model' | 'effort' | 'onModelChange' | 'disabled'>;

export function ModelPicker({ model, effort, disabled = false, onModelChange }: ModelPickerProps) {
  const catalog = useStore(AppInfoStore, (state) => state.models);
  const [open, setOpen] = useState(false);
  useEffect(() => {
    if (!catalog) void AppInfoStore.getState().loadModels();
  }, [catalog]);

  const choice = modelChoice(catalog, model, effort);
  const { current, offers } = choice;
  const hasSubagents = catalog?.subagents !== false;
  const what = offers === 'modes' ? 'Mode' : 'Model';
  const label = hasSubagents ? `${what}, reasoning effort and subagents` : `${what} and reasoning effort`;
  const off = disabled || !current;
  return (
    <Popover open={open && !off} onOpenChange={setOpen}>
      <PickerButton title={label} disabled={off}>
        <Sparkles className="@max-[397px]:hidden" />
        <span className="truncate">{current?.label ?? (catalog ? 'No models' : 'Loading…')}</span>
        {current && (
          <span className="shrink-0 text-ink-3 @max-[397px]:hidden">· {effortLabel(choice.effort)}</span>
        )}
        <ChevronDown className="transition-transform group-data-[state=open]/picker:rotate-180" />
      </PickerButton>
      <ModelPopover
        label={label}
        choice={choice}
        model={model}
        hasSubagents={hasSubagents}
        onModelChange={onModelChange}
      />
    </Popover>
  );
}
