import { notYet } from './notYet';

export const relations = notYet(
  'ac.favorite',
  'ac.favorites.delete',
  'ac.group',
  'ac.ungroup',
  'ac.lock',
  'ac.unlock',
  'ac.reserve',
  'ac.release',
  'ac.trim',
  'ac.untrim',
  'ac.merge',
  'ac.solidLink',
  'ac.solidUnlink',
);
