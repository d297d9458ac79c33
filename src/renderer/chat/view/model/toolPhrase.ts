import type { ToolSubject, ToolWords } from '../../../../shared/records/tools';
import { fileNameOf } from '../../../kit/text/text';
import type { SubagentStep, ToolStep } from '../../client/runTypes';
import { CALL_KINDS, type PhraseParts, quote } from './callKinds';
import { execName, toolWords } from './toolSteps';

/** Returns a line that says what a step does or did. */
export function toolPhrase(step: ToolStep | SubagentStep): string {
  if (step.type === 'subagent') return step.title;
  const parts = partsOf(step);
  const kind = CALL_KINDS.get(step.kind);
  if (kind) return kind.phrase(parts);
  const words = toolWords(step);
  if (words) return functionPhrase(words, parts);
  const name = step.kind === 'function' && execName(step);
  return name ? `${parts.tense('Calling', 'Called')} ${name}` : step.label;
}

function partsOf(step: ToolStep): PhraseParts {
  const lines = step.detail?.split('\n') ?? [];
  return {
    label: step.label,
    detail: lines.find((line) => line.trim() !== '')?.trim() ?? '',
    tense: (running, finished) => (step.status === 'running' ? running : finished),
  };
}

/** Functions that return what a step works on, or an empty string if the step doesn't say. */
const SUBJECTS: Readonly<Record<ToolSubject, (parts: PhraseParts) => string>> = {
  path: ({ detail }) => detail,
  file: ({ detail }) => fileNameOf(detail),
  quotedFile: ({ detail }) => detail && quote(fileNameOf(detail)),
  search: ({ detail }) => detail && `for ${quote(detail)}`,
  model: ({ detail }) => modelAndTexts(detail),
  program: ({ label }) => /^running in the app\b\s*:?\s*(.+)$/i.exec(label.trim())?.[1] ?? '',
};

/**
 * Returns the model that a query names, and the texts that it searches for. The detail is one of them, or all
 * arguments as JSON.
 */
function modelAndTexts(detail: string): string {
  if (detail === '') return '';
  if (!detail.startsWith('{')) {
    return /\.\w{2,5}$/.test(detail) ? quote(fileNameOf(detail)) : `the model for ${quote(detail)}`;
  }
  const [, named] = /"model":\s*"([^"]+)"/.exec(detail) ?? [];
  const texts = new Set([...detail.matchAll(/'%?([^'%]+)%?'/g)].map(([, text]) => text));
  const wanted = texts.size > 0 ? ` for ${quote([...texts].slice(0, 3).join(', '))}` : '';
  return `${named ? quote(fileNameOf(named)) : 'the model'}${wanted}`;
}

function functionPhrase({ phrase, about }: ToolWords, parts: PhraseParts): string {
  const words = parts.tense(...phrase);
  if (!about) return words;
  const [subject, otherwise] = about;
  const subjectText = SUBJECTS[subject](parts) || otherwise;
  return subjectText === undefined ? parts.label : `${words} ${subjectText}`.trim();
}
