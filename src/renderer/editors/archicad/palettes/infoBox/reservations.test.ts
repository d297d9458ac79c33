import { expect, test } from 'vitest';
import { reservationText } from './reservations';

test.each<[string, readonly (readonly [status: string, by?: string])[]]>([
  ['…', []],
  ['Free', [['Free'], ['Free']]],
  ['2 of 3 reserved by you', [['Editable'], ['Free'], ['Editable']]],
  ['Reserved by you', [['Editable']]],
  ['Reserved by ada, another user', [['Locked', 'ada'], ['Editable'], ['Locked'], ['Locked', 'ada']]],
])('the reservations are summarised as “%s”', (text, rows) => {
  expect(reservationText(rows.map(([status, by]) => ({ status, by })))).toBe(text);
});
