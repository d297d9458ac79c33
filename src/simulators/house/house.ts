import { drafting } from './drafting';
import { groundFloor } from './groundFloor';
import type { House } from './records';
import { roofs, upperFloor } from './upperFloors';

/** House that all simulated programs open by default. */
export const house: House = {
  name: 'House',
  stories: [
    { index: 0, name: 'Ground Floor', level: 0, height: 2.9 },
    { index: 1, name: 'Upper Floor', level: 2.9, height: 2.75 },
    { index: 2, name: 'Roof', level: 5.65, height: 2.6 },
  ],
  parts: [...groundFloor, ...upperFloor, ...roofs, ...drafting],
};
