import type { ToolCategory } from '../../../../shared/records/tools';
import type { ToolStep } from '../../client/runTypes';
import { toolCategory } from './toolSteps';

interface CategoryPhrases {
  readonly one: string;
  readonly more: string;
  readonly running: string;
}

const CATEGORY_PHRASES: Readonly<Record<ToolCategory, CategoryPhrases>> = {
  command: { one: 'ran a command', more: 'ran commands', running: 'running commands' },
  web: { one: 'searched the web', more: 'searched the web', running: 'searching the web' },
  files: { one: 'read files', more: 'read files', running: 'reading files' },
  image: { one: 'viewed an image', more: 'viewed images', running: 'viewing images' },
  model: { one: 'looked at a model', more: 'looked at models', running: 'looking at a model' },
  edit: { one: 'edited a file', more: 'edited files', running: 'editing files' },
  computer: { one: 'used the computer', more: 'used the computer', running: 'using the computer' },
  agent: { one: 'ran an agent', more: 'ran agents', running: 'running agents' },
  skill: { one: 'looked up a skill', more: 'looked up skills', running: 'looking up skills' },
  question: { one: 'asked a question', more: 'asked questions', running: 'asking a question' },
  test: { one: 'ran in the app', more: 'ran in the app', running: 'running in the app' },
  tool: { one: 'used a tool', more: 'used tools', running: 'using tools' },
};

/** Returns the number of steps in each category, ordered by the first appearance of the categories. */
export function categoryCounts(steps: readonly ToolStep[]): ReadonlyMap<ToolCategory, number> {
  const counts = new Map<ToolCategory, number>();
  for (const step of steps) {
    const category = toolCategory(step);
    counts.set(category, (counts.get(category) ?? 0) + 1);
  }
  return counts;
}

export function groupPhrase(steps: readonly ToolStep[]): string {
  const running = steps.some((step) => step.status === 'running');
  const phrases = [...categoryCounts(steps)].map(([category, count]) => {
    const words = CATEGORY_PHRASES[category];
    if (running) return words.running;
    return count === 1 ? words.one : words.more;
  });
  const line = phrases.join(', ');
  return line.charAt(0).toUpperCase() + line.slice(1);
}
