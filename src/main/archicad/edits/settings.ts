import { notYet } from './notYet';

export const settings = notYet(
  'ac.header',
  'ac.modify',
  'ac.property',
  'ac.classification',
  'ac.category',
  'ac.gdl',
  'ac.marker',
  'ac.libPart',
);
