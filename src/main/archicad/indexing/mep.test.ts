import { expect, test } from 'vitest';
import { answerAsArchicad, done } from '../testing/answerAsArchicad';
import { ArchicadCommandSession } from './ArchicadCommandSession';
import { readMepPorts } from './mep';

const Z = 'A0000000-0000-4000-8000-000000000001';
const Y = 'A0000000-0000-4000-8000-000000000002';
const W = 'A0000000-0000-4000-8000-000000000003';
const S = 'A0000000-0000-4000-8000-000000000004';

test('distinguishes round ports from others, and reads their connections', async () => {
  const common = { domain: 'Duct', width: 0.2, height: 0.3, systemId: { guid: S } };
  const ports = [
    { ...common, portId: { guid: Y }, shape: 'Circular', flow: 'FlowIn', position: { x: 1, y: 2 } },
    {
      ...common,
      portId: { guid: Z },
      shape: 'Rectangular',
      isPhysicallyConnected: true,
      connectedElementId: { guid: Y },
      connectedPortId: { guid: S },
    },
  ];
  const port = await answerAsArchicad(() => done({ elements: [{ ports }] }));
  const read = await readMepPorts(new ArchicadCommandSession(port), [W]);
  expect(read.ports[0]).toMatchObject({ d: 0.2, flow: 'in', origin: [1, 2, 0], system: `mepsys:${S}` });
  expect(read.ports[0]).not.toHaveProperty('w');
  expect(read.ports[1]).toMatchObject({ w: 0.2, h: 0.3, connected: true, dir: null });
  expect(read.port_links).toEqual([[W, Z, Y, S]]);
  expect(read.relations).toEqual([[W, 'member_of_system', `mepsys:${S}`, null]]);
});
