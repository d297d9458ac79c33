import { appendFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AnswerLog } from './answers';

test('answers survive a restart and a truncated line, and the oldest are removed', () => {
  const folder = mkdtempSync(join(tmpdir(), 'dolva-answers-'));
  const path = join(folder, 'answers.jsonl');
  const all = () => new AnswerLog(folder).handlers.ANSWERS_ALL({} as never);
  new AnswerLog(folder).keep('r:a', true);
  appendFileSync(path, '\n["r:b",');
  new AnswerLog(folder).keep('r:c', ['Flat']);
  expect(all()).toEqual({ 'r:a': true, 'r:c': ['Flat'] });
  const answers = new AnswerLog(folder);
  answers.keep('ada deleted:a', ['Gable']);
  answers.forget(['deleted']);
  expect(readFileSync(path, 'utf8')).not.toContain('Gable');
  expect(all()).toEqual({ 'r:a': true, 'r:c': ['Flat'] });

  appendFileSync(path, Array.from({ length: 10_000 }, (_, at) => `\n["s:${at}",false]`).join(''));
  expect(Object.keys(all())).toHaveLength(5_000);
  expect(readFileSync(path, 'utf8').trim().split('\n')).toHaveLength(5_000);
  rmSync(folder, { recursive: true });
});
