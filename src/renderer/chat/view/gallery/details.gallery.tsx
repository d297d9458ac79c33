import type { ReactNode } from 'react';
import { ToolOutputStore } from '../../client/ToolOutputStore';
import { ToolStepDetail } from '../run/detail/ToolStepDetail';
import { tool } from './sampleSteps';

const command = tool('shell_call', 'python3 check_doors.py --storey 0 --schedule "Doors ground floor.xlsx"', {
  summary: '42 doors, 3 wrong',
});
const rows = Array.from({ length: 42 }, (_, door) => `0.${String(door + 1).padStart(2, '0')}  T30     ok`);
ToolOutputStore.getState().push({ call_id: command.id, data: `Reading schedule…\n${rows.join('\n')}\n` });

const code = tool('code_interpreter', 'widths = [d.width for d in doors]\nprint(min(widths), max(widths))');
ToolOutputStore.getState().push({ call_id: code.id, data: '885 1260\n' });

const edit = tool('apply_patch_call', '/Users/mara/Projects/Lindenhof/Reports/Stairs.md', {
  summary: 'Added 14 lines',
});

function Column({ children }: { readonly children: ReactNode }) {
  return <div className="w-97">{children}</div>;
}

export default {
  'A command, code and an edited file': () => (
    <div className="flex items-start gap-6">
      {[command, code, edit].map((step) => (
        <Column key={step.id}>
          <ToolStepDetail step={step} chatId="details" />
        </Column>
      ))}
    </div>
  ),
};
