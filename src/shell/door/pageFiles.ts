import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { pipeline } from 'node:stream';

const MIME: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.mp4': 'video/mp4',
};

const POLICY: Readonly<Record<string, string>> = {
  'default-src': "'self'",
  'script-src': "'self' 'wasm-unsafe-eval'",
  'worker-src': "'self' blob:",
  'frame-src': 'https: http:',
  'style-src': "'self' 'unsafe-inline'",
  'font-src': "'self' data:",
  // External images are blocked, because injected text could make the agent send data as part of an image's
  // address.
  'img-src': "'self' data: blob:",
  'connect-src': "'self' https: wss: ws: http://localhost:* http://127.0.0.1:* data: blob:",
  'media-src': "'self' data: blob:",
  // The page has access to a shell, so it must never be embedded in another page.
  'frame-ancestors': "'none'",
};

const CONTENT_POLICY = Object.entries(POLICY)
  .map(([directive, sources]) => `${directive} ${sources}`)
  .join('; ');

/** Facts that the core writes into the document of a page, so that they are available to its first script. */
export interface DocumentFacts {
  readonly platform: string;
  readonly frame: 'system' | 'page';
  readonly asksBeforeClose: boolean;
  /** Asynchronous, because a local service may still be starting when the window opens. */
  readonly settings: () => Promise<Readonly<Record<string, string>>>;
}

export async function sendDocument(
  response: ServerResponse,
  path: string,
  facts: DocumentFacts & { readonly proof: string },
  embedsPages: boolean,
): Promise<void> {
  const [written, settings] = await Promise.all([readFile(path, 'utf8'), facts.settings()]);
  const marks = `data-platform="${escapeText(facts.platform)}" data-frame="${facts.frame}" data-proof="${facts.proof}"${
    facts.asksBeforeClose ? ' data-asks-before-close' : ''
  }${embedsPages ? ' data-embeds-pages' : ''}`;
  const meta = `<meta name="dolva-settings" content="${escapeText(JSON.stringify(settings))}" />`;
  response.writeHead(200, {
    'content-type': MIME['.html'],
    'content-security-policy': CONTENT_POLICY,
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'no-referrer',
  });
  response.end(written.replace('<html ', `<html ${marks} `).replace('<head>', `<head>${meta}`));
}

function escapeText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;');
}

/**
 * Sends a file from one of the folders. Returns false if none contains it. Excludes HTML files, which only
 * `sendDocument` sends.
 */
export async function sendFile(
  response: ServerResponse,
  folders: readonly string[],
  address: string,
): Promise<boolean> {
  const relative = relativePathOf(address);
  if (relative.startsWith('..') || relative.includes('\0')) return false;
  if (extname(relative).toLowerCase() === '.html') return false;
  for (const folder of folders) {
    const path = join(folder, relative);
    const found = path.startsWith(folder + sep) ? await stat(path).catch(() => null) : null;
    if (!found?.isFile()) continue;
    response.writeHead(200, {
      'content-type': MIME[extname(path)] ?? 'application/octet-stream',
      'content-length': found.size,
      // File names in this folder contain a hash of their content, so the browser can cache them forever.
      'cache-control': relative.startsWith('assets') ? 'public, max-age=31536000, immutable' : 'no-cache',
      'x-content-type-options': 'nosniff',
    });
    pipeline(createReadStream(path), response, () => {});
    return true;
  }
  return false;
}

function relativePathOf(address: string): string {
  try {
    return normalize(decodeURIComponent(address)).replace(/^[/\\]+/, '');
  } catch {
    // The address is malformed. Browsers never send such an address.
    return '';
  }
}
