import { expect, test } from 'vitest';
import { collectAnswers } from './questions';
import { describeWindow, formatTimeLeft } from './timeLeft';

const frame = { question: 'Which frame?', options: ['Block', 'Corner'] };
const sheets = { question: 'Which sheets?', options: ['A-101', 'A-201', 'A-301'], multi_select: true };

test('every question needs an answer', () => {
  const picked = { text: '', chosen: ['A-301', 'A-101'] };
  expect(collectAnswers([frame, sheets], [{ text: ' ', chosen: [] }, picked])).toBeNull();
  expect(
    collectAnswers(
      [frame, sheets],
      [
        { text: ' Block ', chosen: [] },
        { ...picked, text: 'details' },
      ],
    ),
  ).toEqual({
    answers: ['Block', 'A-101, A-301, details'],
    selections: [null, ['A-101', 'A-301', 'details']],
  });
  expect(collectAnswers([frame], [{ text: 'None', chosen: [] }])).toEqual({ answers: ['None'] });
});

test('times are formatted as text', () => {
  expect([125_000, 1_200, 0, -5_000].map(formatTimeLeft)).toEqual(['2:05', '0:02', '0:00', '0:00']);
  expect([90_000, 60_000, 120_000].map(describeWindow)).toEqual(['90 seconds', 'a minute', '2 minutes']);
});
