import { expect, test } from 'vitest';
import { type RegionNode, readRegion, serializeComposer } from './serializeComposer';

const text = (nodeValue: string): RegionNode => ({ nodeName: '#text', nodeValue, childNodes: [] });
const element = (
  nodeName: string,
  childNodes: readonly RegionNode[] = [],
  dataset: RegionNode['dataset'] = {},
): RegionNode => ({ nodeName, nodeValue: null, childNodes, dataset });
const region = (...nodes: readonly RegionNode[]) => element('DIV', nodes);
const br = element('BR');
const chip = (dataset: RegionNode['dataset']) => element('SPAN', [text('Shown')], dataset);

test.each<[string, RegionNode, string]>([
  ['empty region', region(br), ''],
  ['non-breaking spaces', region(text('a\u00a0b')), 'a b'],
  ['line breaks', region(text('a'), br, br, text('b'), br), 'a\n\nb'],
  [
    'blocks begin on new lines',
    region(text('a'), element('DIV', [text('b')]), element('DIV', [br])),
    'a\nb\n\n',
  ],
  [
    'files',
    region(chip({ filePath: '/p/a' }), text(' and '), chip({ filePath: '/p/b c' })),
    '/p/a and "/p/b c"',
  ],
  ['commands and tools', region(chip({ command: 'plan' }), chip({ tool: 'web_search' })), '/plan'],
])('%s', (_name, node, written) => {
  expect(serializeComposer(node)).toBe(written);
});

test('the chips contain the files, commands and tools of the message', () => {
  const content = readRegion(
    region(
      element('B', [chip({ filePath: '/p/a' })]),
      chip({ command: 'plan' }),
      chip({ command: 'plan' }),
      chip({ tool: 'computer_use' }),
    ),
  );
  expect(content).toMatchObject({
    filePaths: ['/p/a'],
    commands: ['plan'],
    tools: { web_search: false, computer_use: true, image_generation: false },
  });
});
