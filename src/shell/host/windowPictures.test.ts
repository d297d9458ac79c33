import { deflateRawSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { picturesOfWindows } from './windowPictures';

test('reads the images that the script prints', async () => {
  const pixels = Buffer.from([1, 2, 3, 255, 4, 5, 6, 255]);
  const line = (id: number, title: string) =>
    `${id} ${Buffer.from(title).toString('base64')} 2 1 ${deflateRawSync(pixels).toString('base64')}\r\n`;
  const run = async (script: string) => {
    expect(script).toContain('::Of($window, 800, 600)');
    return `${line(131, 'Größe – Plans')}${line(132, '')}`;
  };
  const thumbnail = { width: 2, height: 1, pixels };
  expect(await picturesOfWindows(run, { width: 800, height: 600 })).toEqual([
    { id: '131', name: 'Größe – Plans', thumbnail },
    { id: '132', name: '', thumbnail },
  ]);
});
