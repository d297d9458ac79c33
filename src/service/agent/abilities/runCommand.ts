import { RUN_COMMAND } from '../../../shared/plainRequests';
import { approveCommand } from '../consent';
import { code, codeBlock } from '../markdown';
import { Phrases } from '../Phrases';
import type { Ability } from './ability';

const phrases = new Phrases(
  '(run|execute) [a|the|this|following] [following] [shell] command',
  '(run|execute) [the|this] [following] [shell] command <command...>',
  '(run|execute) [this|the following] : <command...>',
  '(run|execute) <command...>',
  '$ <command...>',
);

/** Matches wording such as "run the tests", which isn't a command. The user is then asked for one. */
const NO_COMMAND = /^(?:the|a|an|my|our|your|this|that|these|it|all|some|something)\b/i;

const TIME_LIMIT_MS = 10 * 60_000;
const MAX_LINES = 60;

export const runCommand: Ability<{ readonly command?: string }> = {
  id: RUN_COMMAND,
  icon: 'Workflow',
  changes: true,
  title: 'Run a command',
  example: 'run git status',

  understand({ text }) {
    const wish = phrases.match(text);
    if (!wish) return null;
    const [, fenced] = /^```\w*\n(.*?)\n?```$/s.exec(wish.command ?? '') ?? [];
    const command = fenced ?? wish.command;
    return { command: command && NO_COMMAND.test(command) ? undefined : command };
  },

  async carryOut(wish, turn) {
    const command = wish.command ?? (await turn.ask('Which command should I run?'));
    if (!(await approveCommand(turn, command))) return `All right, I haven’t run ${code(command)}.`;
    const outcome = await turn.shell(command, TIME_LIMIT_MS, `run ${code(command)}`);
    const output = [outcome.stdout, outcome.stderr].filter((text) => text.trim() !== '').join('\n');
    return `${verdict(command, outcome.code)}${output === '' ? '.' : `:\n\n${codeBlock(lastLines(output))}`}`;
  },
};

function verdict(command: string, exitCode: number | null): string {
  if (exitCode === null) return `${code(command)} took longer than 10 minutes, so it was stopped`;
  if (exitCode === 0) return `${code(command)} is done`;
  return `${code(command)} failed with exit code ${exitCode}`;
}

function lastLines(output: string): string {
  const lines = output.trimEnd().split('\n');
  return lines.length > MAX_LINES ? ['…', ...lines.slice(-MAX_LINES)].join('\n') : lines.join('\n');
}
