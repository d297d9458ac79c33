import {
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import fs from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, vi } from 'vitest';
import { posixTest } from '../../shell/testing/systems';
import { documentKey, resolveDocuments, sameDocument } from './documents';

function openFolder(): string {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'dolva-documents-')));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of ['server', 'other']) mkdirSync(join(folder, name));
  symlinkSync(join(folder, 'server'), join(folder, 'link'));
  return folder;
}

posixTest('paths don’t wait for an unreachable server', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const folder = openFolder();
  const link = join(folder, 'link');
  const key = documentKey(link);
  let answer = (_path: string) => {};
  const asked = new Promise<string>((resolve) => {
    answer = resolve;
  });
  const lookUp = vi.spyOn(fs, 'realpath').mockReturnValue(asked);
  vi.advanceTimersByTime(5000);
  expect(documentKey(link)).toBe(key);
  vi.advanceTimersByTime(5000);
  expect(documentKey(link)).toBe(key);
  expect(lookUp).toHaveBeenCalledTimes(1);
  symlinkSync(join(folder, 'server'), join(folder, 'second'));
  expect(documentKey(join(folder, 'second'))).toBe(join(folder, 'second').toLowerCase());
  answer(join(folder, 'server'));
  lookUp.mockRestore();
});

posixTest('a new document on an unreachable server delays only the first request for it', async () => {
  const folder = openFolder();
  const file = join(folder, 'link', 'house.pln');
  writeFileSync(join(folder, 'server', 'house.pln'), '');
  let answer = (_path: string) => {};
  const asked = new Promise<string>((resolve) => {
    answer = resolve;
  });
  const lookUp = vi.spyOn(fs, 'realpath').mockReturnValue(asked);
  await resolveDocuments([5, 'house.pln', file]);
  const startedAt = performance.now();
  await resolveDocuments([file]);
  expect(performance.now() - startedAt).toBeLessThan(500);
  expect(lookUp).toHaveBeenCalledTimes(1);
  expect(documentKey(file)).toBe(file.toLowerCase());
  answer(join(folder, 'server', 'house.pln'));
  await vi.waitFor(() => expect(sameDocument(file, join(folder, 'server', 'house.pln'))).toBe(true));
});

posixTest('notices that a link has another target', async () => {
  const folder = openFolder();
  const link = join(folder, 'link');
  expect(sameDocument(link, join(folder, 'server'))).toBe(true);
  symlinkSync(join(folder, 'other'), join(folder, 'new'));
  renameSync(join(folder, 'new'), link);
  await vi.waitFor(() => expect(sameDocument(link, join(folder, 'other'))).toBe(true));
});
