import { expect, test } from 'vitest';
import { answerAsArchicad, done } from '../testing/answerAsArchicad';
import { ArchicadCommandSession } from './ArchicadCommandSession';
import { readSubelements, readZoneBoundaries } from './relations';

const Z = 'A0000000-0000-4000-8000-000000000001';
const Y = 'A0000000-0000-4000-8000-000000000002';
const W = 'A0000000-0000-4000-8000-000000000003';
const element = (guid: string) => ({ elementId: { guid } });

test('adds up the area that an element bounds of a room, and finds the adjacent rooms', async () => {
  const part = { connectedElementId: { guid: W }, isExternal: false };
  const boundaries = [
    { ...part, area: 4.00001, neighbouringZoneElementId: { guid: Y } },
    { ...part, area: 6, isExternal: true, neighbouringZoneElementId: { guid: Z } },
  ];
  const port = await answerAsArchicad(() =>
    done({ zoneBoundaries: [{ error: { code: 1 } }, { boundaries }] }),
  );
  expect(await readZoneBoundaries(new ArchicadCommandSession(port), [Y, Z])).toEqual([
    [Z, 'bounded_by', W, { area: 10, external: true, neighbours: [Y] }],
    [Z, 'other', Y, { rel: 'adjacent_zone', via: [W] }],
  ]);
});

test('removes the element type from the names of its parts', async () => {
  const parts = { cWallPanels: [element(Y), element(W)], railingPosts: [element(Z)] };
  const port = await answerAsArchicad(() => done({ subelements: [parts] }));
  expect(await readSubelements(new ArchicadCommandSession(port), [W])).toEqual([
    [W, 'has_part', Y, { part: 'panels' }],
    [W, 'has_part', Z, { part: 'posts' }],
  ]);
});
