import { writeFileSync } from 'node:fs';
import type { RunProcessOptions } from '../process';
import { ended } from './recordPrograms';

/** Simulates `reg export`, which writes UTF-16 and includes the keys below the requested one. */
export function windowsRegistry(keys: Readonly<Record<string, Readonly<Record<string, string>>>>) {
  return async ({ file, args: [verb, asked = '', target = ''] = [] }: RunProcessOptions) => {
    if (file !== 'reg' || verb !== 'export') return ended();
    const found = Object.entries(keys).filter(([key]) => key.startsWith(asked));
    if (found.length === 0) return ended('', 'ERROR: The system was unable to find the specified key.', 1);
    const sections = found.map(([key, texts]) => {
      const escaped = (text: string) => text.replace(/["\\]/g, '\\$&');
      const lines = Object.entries(texts).map(([name, text]) => `"${name}"="${escaped(text)}"`);
      const others = ['"EstimatedSize"=dword:00003039', '"Path"=hex(2):25,00,50,00,\\', '  61,00,00,00'];
      return [`[${key}]`, ...lines, ...others, ''].join('\r\n');
    });
    const text = ['Windows Registry Editor Version 5.00', '', ...sections].join('\r\n');
    writeFileSync(target, Buffer.from(`\uFEFF${text}`, 'utf16le'));
    return ended();
  };
}
