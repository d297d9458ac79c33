import { useStore } from 'zustand';
import { UiSettingsStore } from '../../../app/settings/UiSettingsStore';
import { ToggleSwitch } from '../../../kit/controls/ToggleSwitch';
import { EffortPicker } from './EffortPicker';
import type { ModelPickerProps } from './ModelPicker';
import type { ModelChoice } from './modelChoice';
import { OptionList } from './OptionList';
import { PickerPopover } from './PickerPopover';
import { PopoverSection } from './PopoverSection';

export interface ModelPopoverProps extends Pick<ModelPickerProps, 'model' | 'onModelChange'> {
  readonly label: string;
  readonly choice: ModelChoice;
  readonly hasSubagents: boolean;
}

/** Lets the user choose a model and its effort. Stays open, so that several settings can be changed. */
export function ModelPopover({ label, choice, model, hasSubagents, onModelChange }: ModelPopoverProps) {
  const { offers, options, current, efforts, effort, effortFor } = choice;
  const choose = (id: string) => {
    const option = options.find((candidate) => candidate.id === id);
    // Choosing the stored mode again changes nothing, but a model may offer other levels of effort now.
    if (option && (offers === 'models' || id !== model)) onModelChange(id, effortFor(option));
  };
  return (
    <PickerPopover
      aria-label={label}
      align="end"
      className="max-h-[min(560px,var(--radix-popover-content-available-height))] w-60 p-1"
    >
      <PopoverSection label={offers === 'modes' ? 'Mode' : 'Model'}>
        <OptionList
          label={offers === 'modes' ? 'Modes' : 'Models'}
          options={options.map((option) => ({
            id: option.id,
            title: option.label,
            hint: 'description' in option ? option.description : undefined,
          }))}
          selected={current?.id}
          onSelect={choose}
        />
      </PopoverSection>
      {efforts.length > 1 && (
        <>
          <hr className="-mx-1 my-1" />
          <EffortPicker
            efforts={efforts}
            effort={effort}
            onChange={(next) => current && next !== effort && onModelChange(current.id, next)}
          />
        </>
      )}
      {hasSubagents && (
        <>
          <hr className="-mx-1 my-1" />
          <SubagentsSwitch />
        </>
      )}
    </PickerPopover>
  );
}

function SubagentsSwitch() {
  const enabled = useStore(UiSettingsStore, (state) => state.subagentsEnabled);
  return (
    // Only the user may turn subagents on, as for the agent's request to do so.
    <div className="flex items-center gap-2 px-2 py-1" data-user-only>
      <div className="min-w-0 flex-1">
        Subagents
        <div className="text-ink-3 text-sm">
          {enabled ? 'The agent can delegate work' : 'The agent works alone'}
        </div>
      </div>
      <ToggleSwitch
        label="Subagents"
        checked={enabled}
        onClick={() => UiSettingsStore.getState().setSubagentsEnabled(!enabled)}
      />
    </div>
  );
}
