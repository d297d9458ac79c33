import { ChatView } from '../thread/ChatView';
import { showChat } from './sampleChats';
import { says, tool } from './sampleSteps';
import { Widths } from './Widths';

const SCHEDULE = '/Users/mara/Projects/Lindenhof/Schedules/Doors ground floor.xlsx';

showChat('doors', [
  {
    asked: 'What is in the folder for the ground floor?',
    run: {
      duration_ms: 4200,
      steps: [tool('function', '/Users/mara/Projects/Lindenhof/Plans/Ground floor', { name: 'list_dir' })],
    },
    answer:
      'Seven drawings and one schedule. The newest is **A-101 Floor plan rev F.pdf**, changed yesterday at 17:40; rev E is still beside it.',
  },
  {
    asked: `Check "${SCHEDULE}" against the fire concept and tell me which doors are wrong.`,
    attachments: [
      {
        name: 'Doors ground floor.xlsx',
        local_path: SCHEDULE,
        kind: 'file',
        file_id: null,
        mime: null,
        size: 48_200,
        entries: null,
      },
      {
        name: 'Fire protection concept, 2nd version with annexes A to F.pdf',
        local_path: '/Users/mara/Projects/Lindenhof/Fire/Fire protection concept.pdf',
        kind: 'file',
        file_id: null,
        mime: null,
        size: 3_900_000,
        entries: null,
      },
    ],
    run: {
      duration_ms: 74_000,
      steps: [
        says('I read the schedule first, then what the concept asks of each door.'),
        tool('function', SCHEDULE, { name: 'read_file' }),
        tool('function', '/Users/mara/Projects/Lindenhof/Fire/Fire protection concept.pdf', {
          name: 'read_file',
        }),
        tool('shell_call', 'python3 check_doors.py --storey 0', { summary: '42 doors, 3 wrong' }),
      ],
    },
    answer: `Three of 42 doors are wrong:

| No. | Room | Now | Needed |
| --- | --- | --- | --- |
| 0.14 | Stair A | T30 | **T30-RS** |
| 0.22 | Plant room | none | T90 |
| 0.31 | Corridor | T30 | T30-RS |

Door 0.27 stands in an existing wall whose thickness no drawing tells. Measure it on site before you order the frame.

\`\`\`dolva-output
{"path": "/Users/mara/Projects/Lindenhof/Schedules/Doors ground floor, checked.xlsx", "name": "Door schedule, checked"}
\`\`\``,
  },
]);

export default {
  'A morning with the door schedule': () => (
    <Widths height={860}>
      <ChatView chatId="doors" projectId="lindenhof" active />
    </Widths>
  ),
};
