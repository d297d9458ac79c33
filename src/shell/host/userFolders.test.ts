import { expect, test } from 'vitest';
import { foldersInRegistry, foldersInSettings } from './userFolders';

test('finds the folders of a desktop in another language', () => {
  const text = `# This file is written by xdg-user-dirs-update
XDG_DESKTOP_DIR="$HOME/Schreibtisch"
XDG_DOWNLOAD_DIR="/data/An\\$kunft"
#XDG_DOCUMENTS_DIR="$HOME/Dokumente"`;
  expect(foldersInSettings(text, '/home/ada')).toEqual({
    desktop: '/home/ada/Schreibtisch',
    downloads: '/data/An$kunft',
  });
});

test('finds folders that were moved on Windows', () => {
  const bytes = [...Buffer.from('%USERPROFILE%\\Büro\\Desktop\0', 'utf16le')].map((byte) =>
    byte.toString(16).padStart(2, '0'),
  );
  const text = [
    'Windows Registry Editor Version 5.00',
    '',
    '[HKEY_CURRENT_USER\\Software]',
    `"Desktop"=hex(2):${bytes.slice(0, 20).join(',')},\\`,
    `  ${bytes.slice(20).join(',')}`,
    '"Personal"="D:\\\\Projects\\\\Ada"',
  ].join('\r\n');
  expect(foldersInRegistry(text, { USERPROFILE: 'C:\\Users\\Ada' })).toEqual({
    desktop: 'C:\\Users\\Ada\\Büro\\Desktop',
    documents: 'D:\\Projects\\Ada',
  });
});
