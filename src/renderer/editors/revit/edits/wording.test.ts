import { expect, test } from 'vitest';
import type { RevitOpOutcome, RevitOpsResult } from '../../../../shared/cad/revit/operations';
import { revitPlacementError, revitStatusMessage, revitWarnings } from './messages';
import { parseRevitParamValue } from './paramValues';

const rejected = (error: RevitOpOutcome['error'], more: object = {}): RevitOpsResult => ({
  status: 'rejected',
  message: 'Rolled back',
  result: { results: [{ status: 'failed', ...(error && { error }) }], ...more },
});
const failed = (code: string, httpStatus = 500, message = 'No answer'): RevitOpsResult => ({
  status: 'failed',
  code,
  httpStatus,
  message,
});

test.for([
  [rejected({ code: 'cascade_refused', detail: { cascade: [4] } }), /also delete 1 hosted element$/],
  [
    rejected({ code: 'check_failed', detail: { problems: [{ path: 'location.a' }] } }),
    /differs at location.a/,
  ],
  [rejected({ message: 'It is pinned' }), 'It is pinned'],
  [failed('', 501), /older phase/],
  [failed('timeout'), 'No answer. Check Revit for a dialog.'],
  [{ status: 'stale', message: '', expected: null, current: null }, /changed in Revit; try again/],
] as const)('a refused edit %o is explained as %s', ([result, text]) => {
  expect(revitStatusMessage(result, 'Move')).toEqual(expect.stringMatching(text));
});

const notFound = { code: 'not_found', detail: { candidates: ['a', 'b', 'c', 'd', 'e'] } };

test.for([
  [rejected({ ...notFound, message: 'No type M' }), 'No type M. Did you mean a, b, c, d?'],
  [rejected({ ...notFound, message: 'Load Family first' }), 'Load Family first'],
  [rejected({ code: 'not_found', message: 'No view', detail: null }), 'No view'],
  [rejected({ code: 'failed', message: "Can't cut instance out of the Wall." }), /does not fit in the wall/],
  [
    rejected({ code: 'check_failed', detail: { problems: [{ path: 'name' }, { path: 'room.enclosed' }] } }),
    /not in a properly enclosed region: Revit rolled it back/,
  ],
  [failed('x', 400, 'Unknown View'), 'Door: Unknown View'],
  [failed('x', 400, 'Unknown level'), undefined],
  [rejected(undefined), undefined],
] as const)('a refused placement %o is explained as %s', ([result, text]) => {
  const message = revitPlacementError(result, 'Door');
  expect(message).toEqual(text && expect.stringMatching(text));
});

test('each warning is shown once, and a view on a sheet is not a warning', () => {
  const onSheet = { code: 'on_sheet', text: 'It will print' };
  const reply = {
    warnings: ['Walls overlap', onSheet],
    results: [{ warnings: [{ text: 'Walls overlap' }] }],
  };
  expect(revitWarnings(reply)).toEqual(['Walls overlap']);
});

test.for([
  ['mm', '2 500 mm', 2.5],
  ['mm', '12.4', 0.012],
  ['mm', '1,5', undefined],
  ['mm', 'abc mm', undefined],
  ['number', '1,234.5 m²', 1234.5],
  ['number', '1 234,5', 1234.5],
  ['number', '1.234,56', undefined],
  ['number', '', undefined],
  ['deg', '90 deg', 90],
  ['text', ' Oak ', 'Oak'],
] as const)('typed as %s, "%s" is %s', ([kind, text, value]) => {
  expect(parseRevitParamValue(kind, text)).toBe(value);
});
