import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ProcessResult, RunProcessOptions } from '../../../os/process';
import { ended } from '../../../os/testing/recordPrograms';

/**
 * Simulates the macOS programs that the add-on needs. `preferences` maps each domain to its add-on list, as
 * `defaults` received it.
 */
export function macPrograms(preferences: Map<string, string> = new Map()) {
  const running = new Set<number>();
  const answers: Readonly<Record<string, (args: readonly string[], stdin: string) => ProcessResult>> = {
    ditto: ([, , archive = '', folder = '']) => {
      const name = basename(archive, '.zip');
      const programs = join(folder, `${name}.bundle/Contents/MacOS`);
      mkdirSync(programs, { recursive: true });
      cpSync(archive, join(programs, name));
      writeFileSync(join(folder, `${name}.bundle/Contents/Info.plist`), name);
      return ended();
    },
    ps: () => {
      const programOf = (version: number) =>
        `/Applications/Graphisoft/Archicad ${version}/Archicad ${version}.app/Contents/MacOS/Archicad`;
      return ended(['/sbin/launchd', ...[...running].map(programOf)].join('\n'));
    },
    defaults: ([verb, domain = '', key, value = '']) => {
      if (verb === 'write') preferences.set(domain, `<key>${key}</key>${value}`);
      return ended(`<plist><dict>${preferences.get(domain) ?? ''}</dict></plist>`);
    },
    plutil: ([, key = '', format], stdin) => {
      const found = readPropertyList(stdin.replaceAll(/<\/?plist>/g, ''));
      const value = (found as Record<string, unknown>)[key];
      if (value === undefined) return ended('', 'No value at that key path', 1);
      const isPlain = format !== 'json' || !stdin.includes('<date>');
      return isPlain ? ended(JSON.stringify(value)) : ended('', 'Invalid object in plist for JSON', 1);
    },
  };
  return {
    running,
    runProcess: async ({ file, args = [], stdin = '' }: RunProcessOptions) =>
      answers[file]?.(args, stdin) ?? ended(),
    /** Returns the add-on list of a domain, parsed as macOS does it. */
    listOf: (domain: string) => {
      const { 'Add-On Manager': list } = readPropertyList(
        `<dict>${preferences.get(domain) ?? ''}</dict>`,
      ) as {
        readonly 'Add-On Manager'?: { readonly Include?: Readonly<Record<string, unknown>> };
      };
      return list;
    },
  };
}

/** Parses one element of a property list. */
function readPropertyList(xml: string): unknown {
  const tokens = xml.match(/<[^>]+>|[^<]+/g) ?? [];
  const text = () => {
    const found = tokens[0]?.startsWith('<') ? '' : (tokens.shift() ?? '');
    tokens.shift();
    return found.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&');
  };
  const next = (): unknown => {
    const tag = tokens.shift();
    switch (tag) {
      case '<true/>':
      case '<false/>':
        return tag === '<true/>';
      case '<integer>':
      case '<real>':
        return Number(text());
      case '<array>': {
        const list: unknown[] = [];
        while (tokens[0] !== '</array>') list.push(next());
        tokens.shift();
        return list;
      }
      case '<dict>': {
        const fields: Record<string, unknown> = {};
        while (tokens[0] !== '</dict>') fields[String(next())] = next();
        tokens.shift();
        return fields;
      }
      case undefined:
        throw new Error('This is no property list.');
      default:
        return text();
    }
  };
  return next();
}
