import { ChatThread } from '../thread/ChatThread';
import { showChat } from './sampleChats';
import { says, tool } from './sampleSteps';
import { Widths } from './Widths';

const STAIRS =
  '/Volumes/Office/2024/Lindenhof/03_Design/Exchange/2024-11-08_Lindenhof_ARCH_coordination-model_rev-F.ifc';

showChat('stairs', [
  {
    asked: 'Do the stairs meet the rule for going and rise? Correct those that do not.',
    run: {
      status: 'running',
      steps: [
        says('The coordination model holds the built state, so I measure there and not in the drawings.'),
        tool('look_at_model', STAIRS),
        says('Stair B has 19 risers on 3.24 m. That is **170.5 mm**, within the rule; its going is not.'),
        tool('function', STAIRS, { name: 'read_file' }),
        tool('function', 'Pset_StairFlightCommon', { name: 'search_files' }),
        tool('shell_call', 'python3 stairs.py --storey 1 --rule "2s + a = 630"', { status: 'error' }),
        says('The script missed the landing. I measure each flight on its own.'),
        tool('shell_call', 'python3 stairs.py --flights --rule "2s + a = 630"\nopen report.html', {
          summary: 'Flight 1: 171/284, flight 2: 170/251',
        }),
        tool('apply_patch_call', '/Users/mara/Projects/Lindenhof/Reports/Stairs.md', {
          label: 'Creating Stairs.md',
          status: 'running',
        }),
        {
          type: 'subagent',
          id: 'sub_1',
          title: 'Compare with the tender drawings',
          status: 'running',
          progress: [],
          started_at: 0,
        },
        { ...tool('function', '/Tender/A-301 Sections.pdf', { name: 'read_file' }), subagent_id: 'sub_1' },
        {
          type: 'peer_message',
          id: 'peer_1',
          from_title: 'Compare with the tender drawings',
          text: 'The tender shows 18 risers.',
          delivered: true,
        },
      ],
    },
  },
]);

showChat('lost', [
  {
    asked: 'Export the ground floor as DWG.',
    run: {
      status: 'failed',
      duration_ms: 3_000,
      error: { code: 'connection_lost', message: 'The connection to the agent was lost.' },
      steps: [
        says('I export the ground floor from the open project.'),
        tool('function', null, { name: 'open_in_app', status: 'cancelled' }),
      ],
    },
  },
  {
    asked: 'And the sections?',
    run: { status: 'cancelled', duration_ms: 8_000, steps: [says('There are six sections. Which')] },
  },
]);

export default {
  'A run at work': () => (
    <Widths>
      <ChatThread chatId="stairs" />
    </Widths>
  ),
  'A run that failed, and one that was stopped': () => (
    <Widths height={460}>
      <ChatThread chatId="lost" />
    </Widths>
  ),
};
