import {
  closeSync,
  openSync,
  readdirSync,
  readFileSync,
  statSync,
  truncateSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { Owner } from '../../shared/lifecycle';
import type { SignInSession } from '../../shared/protocol/rest';
import { ScriptedModel, says } from '../testing/ScriptedModel';
import { TestService } from '../testing/TestService';
import { openDatabase } from './database';

let service: TestService;
afterEach(() => service.end());

test('an empty file counts as a damaged database', async () => {
  service = await TestService.start();
  const folder = join(service.folder, 'other');
  const mishaps: string[] = [];
  const open = () => {
    const owner = new Owner('database');
    openDatabase(folder, owner, (mishap) => mishaps.push(mishap));
    owner.end();
  };
  open();
  expect(mishaps).toEqual([]);
  truncateSync(join(folder, 'service.db'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  open();
  expect(mishaps).toEqual([expect.stringContaining(join(folder, 'damaged-'))]);
});

test('a damaged database is moved away, and users can sign in again', async () => {
  service = await TestService.start();
  await service.createChat(await service.signIn());
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const mishaps: string[] = [];
  const onDamage = vi.fn();
  const options = { warn: (mishap: string) => mishaps.push(mishap), onDamage };
  const path = join(service.folder, 'service.db');
  await service.restart(options);
  // Keeps the first page, which is read at the start.
  const file = openSync(path, 'r+');
  writeSync(file, Buffer.alloc(statSync(path).size - 4096, 0xff), 0, null, 4096);
  closeSync(file);
  const broken = await service.call('POST', '/auth/v1/token', { refresh_token: 'any' });
  expect(broken.status).toBe(500);
  expect(onDamage).toHaveBeenCalled();

  await service.restart(options);
  expect(mishaps).toEqual([expect.stringContaining(join(service.folder, 'damaged-'))]);
  expect(readdirSync(service.folder).filter((name) => name.startsWith('damaged-'))).toHaveLength(1);
  await service.createChat(await service.signIn());
  await service.restart(options);
  expect(mishaps).toHaveLength(1);
});

test('whichever page of the database is lost, users can sign in and continue their chat or learn where it is', async () => {
  const model = await ScriptedModel.start();
  onTestFinished(() => model.end());
  const settings = { address: model.address, model: 'thinker', key: '', context: 32_000 };
  service = await TestService.start({ model: settings });
  const path = join(service.folder, 'service.db');
  const user = await service.signIn();
  const created = await service.createChat(user);
  const { id } = created;
  /** Whether the agent answers, instead of reporting an error. */
  const isAnswered = async (session: SignInSession, message: string) => {
    const page = await service.openChat(created, session);
    model.will(says('Oak.'));
    page.ask(message);
    const hasEnded = () => page.frames.some(({ type }) => /^(?:error|run\.(?:failed|completed))$/.test(type));
    await vi.waitFor(() => expect(hasEnded()).toBe(true));
    return page.runFrames.at(-1)?.type === 'run.completed';
  };
  expect(await isAnswered(user, 'Which wood? '.repeat(2000))).toBe(true);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await service.restart();
  let whole = Buffer.alloc(0);
  await service.restart({}, () => {
    whole = readFileSync(path);
  });
  for (let page = 0; page < whole.length; page += 4096) {
    const mishaps: string[] = [];
    let isDamaged = false;
    const options = {
      model: settings,
      warn: (mishap: string) => mishaps.push(mishap),
      onDamage: () => {
        isDamaged = true;
      },
    };
    await service.restart(options, () => writeFileSync(path, Buffer.from(whole).fill(0, page, page + 4096)));
    const readChat = async () => {
      const session = await service.signIn();
      if (!session.access_token) return null;
      const read = await service.call('GET', `/api/v1/chats/${id}/messages`, undefined, session);
      if (read.status === 200) expect((await isAnswered(session, 'And now?')) || isDamaged).toBe(true);
      return read;
    };
    let chat = await readChat();
    // The app restarts a service that has found damage.
    if (isDamaged) {
      await service.restart(options);
      chat = await readChat();
    }
    expect(chat, `page at ${page}`).toMatchObject({ status: mishaps.length > 0 ? 404 : 200 });
  }
});
