import { fileNameOf } from '../../../kit/text';
import type { SubagentStep, ToolStep } from '../../client/runTypes';
import { execName } from './toolSteps';

/** The one line that tells what a step does or did. */
export function toolPhrase(step: ToolStep | SubagentStep): string {
  if (step.type === 'subagent') return step.title;
  const phrase = PHRASES.get(step.kind);
  return phrase ? phrase(partsOf(step)) : step.label;
}

interface Parts {
  readonly step: ToolStep;
  readonly label: string;
  /** The first line of the detail that says something, or nothing. */
  readonly detail: string;
  /** Picks the word for a step that runs, or for one that ended. */
  readonly tense: (running: string, finished: string) => string;
}

type Phrase = (parts: Parts) => string;

function partsOf(step: ToolStep): Parts {
  const lines = step.detail?.split('\n') ?? [];
  return {
    step,
    label: step.label,
    detail: lines.find((line) => line.trim() !== '')?.trim() ?? '',
    tense: (running, finished) => (step.status === 'running' ? running : finished),
  };
}

const quote = (text: string): string => `“${text.trim()}”`;

/** What a label says after its opening words and their colon. */
function afterLead(label: string, lead: string): string {
  const rest = new RegExp(`^${lead}(?::\\s*|$)`, 'i');
  return label.trim().replace(rest, '').trim();
}

/** What a label says after a verb that its phrase puts in its own tense. */
function afterVerb(label: string, verb: string): string {
  return label.trim().replace(new RegExp(`^${verb}(?:\\s+|$)`, 'i'), '');
}

const whole =
  (running: string, finished: string): Phrase =>
  ({ tense }) =>
    tense(running, finished);

const viewImage: Phrase = ({ tense, detail, label }) =>
  detail ? `${tense('Viewing', 'Viewed')} ${quote(fileNameOf(detail))}` : label;

const lookAtModel: Phrase = ({ tense, detail }) =>
  `${tense('Looking at', 'Looked at')} ${detail ? quote(fileNameOf(detail)) : 'the model'}`;

const nativeTest: Phrase = ({ tense, label }) => {
  const app = /^running in the app\b\s*:?\s*(.+)$/i.exec(label.trim())?.[1] ?? 'Rhino';
  return `${tense('Running', 'Ran')} in the app: ${app}`;
};

const message: Phrase = ({ tense, label }) =>
  `${tense('Messaging', 'Messaged')} ${afterVerb(label, 'messaging') || 'an agent'}`;

const PATCH_VERBS: Readonly<Record<string, string>> = {
  Creating: 'Create',
  Editing: 'Edit',
  Updating: 'Edit',
  Deleting: 'Delete',
};

const patch: Phrase = ({ label, detail }) => {
  const [, verb = '', path = ''] = /^(Creating|Editing|Updating|Deleting)\s+(\S.*)$/.exec(label) ?? [];
  const target = detail || path.trim();
  return `${PATCH_VERBS[verb] ?? 'Edit'} ${target ? fileNameOf(target) : 'file'}`;
};

const FUNCTION_PHRASES: ReadonlyMap<string, Phrase> = new Map<string, Phrase>([
  ['list_dir', ({ tense, detail }) => `${tense('Listing', 'Listed')} ${detail || 'folder'}`],
  ['read_file', ({ detail }) => `Read ${detail ? fileNameOf(detail) : 'file'}`],
  [
    'search_files',
    ({ tense, detail }) => `${tense('Searching', 'Searched')} files${detail ? ` for ${quote(detail)}` : ''}`,
  ],
  ['view_image', viewImage],
  ['look_at_model', lookAtModel],
  ['native_test', nativeTest],
  ['open_in_app', whole('Opening in app', 'Opened in app')],
  ['run_applescript', whole('Running script', 'Ran script')],
  ['run_powershell', whole('Running script', 'Ran script')],
]);

const PHRASES: ReadonlyMap<string, Phrase> = new Map<string, Phrase>([
  ['shell_call', whole('Running command', 'Ran command')],
  ['file_search', whole('Searching project documents', 'Searched project documents')],
  ['code_interpreter', whole('Running Python', 'Ran Python')],
  ['computer_call', whole('Using the computer', 'Used the computer')],
  ['tool_search', whole('Looking up tools', 'Looked up tools')],
  ['spawn_subagents', whole('Running agents', 'Ran agents')],
  ['wait_subagents', whole('Waiting for agents', 'Waited for agents')],
  ['ask_user', whole('Asked a question', 'Asked a question')],
  [
    'web_search',
    ({ tense, detail, label }) => {
      const query = detail || afterLead(label, 'searching the web');
      return `${tense('Searching', 'Searched')} the web${query ? ` for ${quote(query)}` : ''}`;
    },
  ],
  [
    'get_scripts',
    ({ tense, label }) => {
      const topic = afterLead(label, 'loading scripts');
      return `${tense('Loading', 'Loaded')} scripts${topic ? ` for ${quote(topic)}` : ''}`;
    },
  ],
  [
    'read_skill',
    ({ detail, label }) => ['Read skill', detail || afterLead(label, 'reading skill')].join(' ').trim(),
  ],
  ['message_subagent', message],
  ['message_peer', message],
  [
    'wait_for_peer',
    ({ tense, label }) =>
      `${tense('Waiting for', 'Waited for')} ${afterVerb(label, 'waiting for') || 'a peer'}`,
  ],
  ['view_image', viewImage],
  ['look_at_model', lookAtModel],
  ['native_test', nativeTest],
  ['apply_patch_call', patch],
  [
    'function',
    (parts) => {
      const name = execName(parts.step);
      if (!name) return parts.label;
      return FUNCTION_PHRASES.get(name)?.(parts) ?? `${parts.tense('Calling', 'Called')} ${name}`;
    },
  ],
]);
