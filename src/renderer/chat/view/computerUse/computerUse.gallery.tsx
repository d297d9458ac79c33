import { UiSettingsStore } from '../../../app/settings/UiSettingsStore';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { ComputerUsePill } from './ComputerUsePill';

const IDLE = { active: false, kill_switch_armed: false, target_app: null };
const STATES = {
  Idle: IDLE,
  Working: { ...IDLE, active: true, target_app: 'Rhino 8', last_action: 'not_supported double_click' },
  'Kill switch': { ...IDLE, kill_switch_armed: true },
};

function Pill() {
  return (
    <div className="flex gap-2">
      {Object.entries(STATES).map(([name, state]) => (
        <GlassButton key={name} size="sm" onClick={() => UiSettingsStore.getState().setComputer(state)}>
          {name}
        </GlassButton>
      ))}
      <ComputerUsePill />
    </div>
  );
}

export default { Pill };
