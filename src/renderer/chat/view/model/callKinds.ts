import type { ToolCategory } from '../../../../shared/records/tools';
import { fileNameOf } from '../../../kit/text/text';

/** The parts of a step that its phrase is made of. */
export interface PhraseParts {
  readonly label: string;
  /** First line of the detail that isn't blank, or an empty string. */
  readonly detail: string;
  /** Returns the first text for a running step, and the second one for a finished step. */
  readonly tense: (running: string, finished: string) => string;
}

type Phrase = (parts: PhraseParts) => string;

interface CallKind {
  readonly category: ToolCategory;
  readonly phrase: Phrase;
}

export const quote = (text: string): string => `“${text.trim()}”`;

/** Returns the part of a label after its introduction and the colon. */
function afterLead(label: string, lead: string): string {
  const rest = new RegExp(`^${lead}(?::\\s*|$)`, 'i');
  return label.trim().replace(rest, '').trim();
}

/** Returns the part of a label after the verb, which the phrase replaces with the right tense. */
function afterVerb(label: string, verb: string): string {
  return label.trim().replace(new RegExp(`^${verb}(?:\\s+|$)`, 'i'), '');
}

const whole =
  (running: string, finished: string): Phrase =>
  ({ tense }) =>
    tense(running, finished);

const message: Phrase = ({ tense, label }) =>
  `${tense('Messaging', 'Messaged')} ${afterVerb(label, 'messaging') || 'an agent'}`;

/** Verbs for a running and a finished step, keyed by the first word of the label. */
const PATCH_VERBS: Readonly<Record<string, readonly [running: string, finished: string]>> = {
  Creating: ['Creating', 'Created'],
  Deleting: ['Deleting', 'Deleted'],
};

const patch: Phrase = ({ label, detail, tense }) => {
  const [, verb = '', path = ''] = /^(Creating|Editing|Updating|Deleting)\s+(\S.*)$/.exec(label) ?? [];
  const target = detail || path.trim();
  return `${tense(...(PATCH_VERBS[verb] ?? ['Editing', 'Edited']))} ${target ? fileNameOf(target) : 'file'}`;
};

/**
 * Kinds of calls that the service itself defines. The texts for functions on this computer come from the
 * core.
 */
export const CALL_KINDS: ReadonlyMap<string, CallKind> = new Map(
  Object.entries<CallKind>({
    shell_call: { category: 'command', phrase: whole('Running command', 'Ran command') },
    file_search: {
      category: 'files',
      phrase: whole('Searching project documents', 'Searched project documents'),
    },
    code_interpreter: { category: 'command', phrase: whole('Running Python', 'Ran Python') },
    computer_call: { category: 'computer', phrase: whole('Using the computer', 'Used the computer') },
    tool_search: { category: 'skill', phrase: whole('Looking up tools', 'Looked up tools') },
    spawn_subagents: { category: 'agent', phrase: whole('Running agents', 'Ran agents') },
    wait_subagents: { category: 'agent', phrase: whole('Waiting for agents', 'Waited for agents') },
    ask_user: { category: 'question', phrase: whole('Asked a question', 'Asked a question') },
    web_search: {
      category: 'web',
      phrase: ({ tense, detail, label }) => {
        const query = detail || afterLead(label, 'searching the web');
        return `${tense('Searching', 'Searched')} the web${query ? ` for ${quote(query)}` : ''}`;
      },
    },
    get_scripts: {
      category: 'skill',
      phrase: ({ tense, label }) => {
        const topic = afterLead(label, 'loading scripts');
        return `${tense('Loading', 'Loaded')} scripts${topic ? ` for ${quote(topic)}` : ''}`;
      },
    },
    read_skill: {
      category: 'skill',
      phrase: ({ detail, label }) =>
        ['Read skill', detail || afterLead(label, 'reading skill')].join(' ').trim(),
    },
    message_subagent: { category: 'agent', phrase: message },
    message_peer: { category: 'agent', phrase: message },
    wait_for_peer: {
      category: 'agent',
      phrase: ({ tense, label }) =>
        `${tense('Waiting for', 'Waited for')} ${afterVerb(label, 'waiting for') || 'a peer'}`,
    },
    apply_patch_call: { category: 'edit', phrase: patch },
  }),
);
