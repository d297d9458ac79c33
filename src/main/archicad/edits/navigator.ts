import { notYet } from './notYet';

export const navigator = notYet(
  'ac.nav.rename',
  'ac.nav.delete',
  'ac.nav.clone',
  'ac.worksheet.create',
  'ac.worksheet.duplicate',
);
