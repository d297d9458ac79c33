import { Hand, type LucideIcon, Zap } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import { ProjectsStore } from '../../../app/projects/ProjectsStore';
import { type ApprovalMode, UiSettingsStore } from '../../../app/settings/UiSettingsStore';
import { Popover } from '../../../kit/menus/Popover';
import { OptionList } from './OptionList';
import { PickerButton } from './PickerButton';
import { PickerPopover } from './PickerPopover';
import { PopoverSection } from './PopoverSection';

interface ModeTexts {
  readonly id: ApprovalMode;
  readonly title: string;
  readonly label: string;
  readonly Icon: LucideIcon;
}

const ASK: ModeTexts = { id: 'ask', title: 'Ask before risky actions', label: 'Ask first', Icon: Hand };
const AUTO: ModeTexts = { id: 'auto', title: 'Approve automatically', label: 'Auto-approve', Icon: Zap };

/** Lets the user choose whether the agent must ask before risky actions in the selected project. */
export function ApprovalModeButton({ disabled = false }: { readonly disabled?: boolean }) {
  const projectId = useStore(ProjectsStore, (state) => state.selectedProjectId);
  const mode = useStore(UiSettingsStore, (state) => state.approvalModeOf(projectId));
  const [open, setOpen] = useState(false);
  const { label, Icon } = mode === 'auto' ? AUTO : ASK;
  const buttonLabel = `Approvals: ${label}`;
  return (
    <Popover open={open && !disabled} onOpenChange={setOpen}>
      <PickerButton aria-label={buttonLabel} title={buttonLabel} disabled={disabled} data-user-only>
        <Icon className="@[397px]:hidden" />
        <span className="@max-[397px]:hidden">{label}</span>
      </PickerButton>
      <PickerPopover aria-label="Approvals" align="start" className="w-60 p-1" data-user-only>
        <PopoverSection label="Approvals">
          <OptionList
            label="Approval mode"
            options={[ASK, AUTO]}
            selected={mode}
            onSelect={(id) => {
              if (projectId) {
                UiSettingsStore.getState().setApprovalMode(projectId, id === AUTO.id ? 'auto' : 'ask');
              }
              setOpen(false);
            }}
          />
        </PopoverSection>
      </PickerPopover>
    </Popover>
  );
}
