import { notYet } from './notYet';

export const creation = notYet('ac.create', 'ac.dimension.replace');
