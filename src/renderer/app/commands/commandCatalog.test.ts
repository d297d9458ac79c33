import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { AppInfoStore } from '../info/AppInfoStore';
import {
  activeUserCommands,
  mergeCommandCatalog,
  splitCommandIds,
  userCommandPayloads,
} from './commandCatalog';
import { UserCommandsStore } from './UserCommandsStore';

const item = { id: 'render', title: 'Render', description: '', icon: 'Sun' };
const files = ['/kept.csv', '/gone.csv'].map((local_path) => ({ name: '', local_path, size: 1 }));
const command = { ...item, text: '', files, created_at: '', updated_at: '' };
const catalog = { categories: [{ id: 'model', title: 'Model', items: [item] }] };

test('a built-in command hides a user’s command with the same name', async () => {
  // The code under test reads only the field `kind`.
  const stat = async (path: string) => ({ kind: path === '/gone.csv' ? null : 'file' }) as never;
  vi.stubGlobal('dolva', fakeDolva({ fs: { stat } }).api);
  const commands = [command, { ...command, id: 'doors' }];
  AppInfoStore.setState({ commands: catalog });
  UserCommandsStore.setState({ commands, active: { chat: ['render', 'doors', 'deleted'] } });

  const mine = { id: 'mine', title: 'My commands' };
  const doors = { ...item, id: 'doors', description: 'Your command' };
  expect(mergeCommandCatalog(catalog, commands)?.categories).toEqual([
    ...catalog.categories,
    { ...mine, items: [doors] },
  ]);
  expect(mergeCommandCatalog(null, commands)?.categories).toMatchObject([{ ...mine, items: [{}, {}] }]);
  expect(splitCommandIds(['doors', 'render', 'x'])).toEqual({ builtIn: ['render', 'x'], mine: ['doors'] });
  expect(activeUserCommands('chat')).toEqual(['doors']);
  expect(await userCommandPayloads(['render', 'doors'])).toMatchObject([{ id: 'doors', files: [files[0]] }]);
});
