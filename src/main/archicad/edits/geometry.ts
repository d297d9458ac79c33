import { notYet } from './notYet';

export const geometry = notYet('ac.geom');
