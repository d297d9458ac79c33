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

/** Returns a drawing that is used instead of a screenshot. */
const screen = (colour: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="800" height="500"><rect width="800" height="500" fill="${colour}"/><path d="M80 420V160L400 60L720 160V420Z" fill="none" stroke="white" stroke-width="12"/></svg>`)}`;
const SIZE = { width: 800, height: 500 };

const click = tool('computer_call', 'Click “Save”', {
  summary: 'Saved to /Users/mara/Projects/Lindenhof/Plan.pdf, see https://www.example.org/help.',
  screenshot: screen('#4b6584'),
  screenshot_size: SIZE,
  pointer: {
    type: 'drag',
    x: 600,
    y: 380,
    path: [
      { x: 120, y: 90 },
      { x: 600, y: 380 },
    ],
  },
});
const shots = tool('look_at_model', null, {
  shots: ['#4b6584', '#778ca3', '#a5b1c2'].map((colour) => ({ url: screen(colour), ...SIZE })),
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
  Pictures: () => (
    <div className="flex items-start gap-6">
      {[click, shots].map((step) => (
        <Column key={step.id}>
          <ToolStepDetail step={step} chatId="details" />
        </Column>
      ))}
    </div>
  ),
};
