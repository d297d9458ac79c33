/** Returns up to two initials of a name. Without a name, returns the first letter of the fallback. */
export function initials(name: string | null | undefined, fallback?: string | null): string {
  const letters = (name ?? '').split(' ').map(firstCharacter).join('');
  if (letters) return [...letters.toUpperCase()].slice(0, 2).join('');
  return firstCharacter(fallback ?? '').toUpperCase() || 'U';
}

function firstCharacter(text: string): string {
  // Split by code point: half of a surrogate pair would be drawn as a box.
  return [...text][0] ?? '';
}

/** Returns the unsigned 32-bit djb2 hash of the UTF-16 units. */
export function hashString(text: string): number {
  let hash = 5381;
  for (let i = 0; i < text.length; i++) hash = (Math.imul(hash, 33) + text.charCodeAt(i)) >>> 0;
  return hash;
}

/** Returns the last part of a path, for the paths of every system. */
export function fileNameOf(path: string): string {
  return path.split(/[/\\]/).at(-1) || path;
}

/** Returns the extension in lower case without its dot, or an empty string if there is none. */
export function extensionOf(path: string): string {
  return /\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? '';
}

export function middleEllipsis(text: string, length = 48): string {
  if (text.length <= length) return text;
  const kept = Math.max(0, Math.floor((length - 1) / 2));
  return `${text.slice(0, kept)}…${text.slice(text.length - kept)}`;
}

const KB = 1024;
const MB = KB * 1024;
const GB = MB * 1024;

export function formatBytes(bytes: number | null | undefined): string {
  if (bytes === null || bytes === undefined) return '';
  if (bytes < KB) return `${bytes} B`;
  if (bytes < MB) return `${(bytes / KB).toFixed(0)} KB`;
  if (bytes < GB) return `${(bytes / MB).toFixed(1)} MB`;
  return `${(bytes / GB).toFixed(2)} GB`;
}

/** Returns text such as "5m ago", or the date if more than a week has passed. */
export function formatRelativeTime(time: string, now = Date.now()): string {
  const then = Date.parse(time);
  if (Number.isNaN(then)) return '';
  const minutes = Math.floor((now - then) / 60_000);
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours}h ago`;
  const days = Math.floor(hours / 24);
  return days < 7 ? `${days}d ago` : new Date(then).toLocaleDateString();
}

const twoDigits = (value: number) => String(value).padStart(2, '0');

function clockParts(seconds: number) {
  return { h: Math.floor(seconds / 3600), m: Math.floor(seconds / 60) % 60, s: seconds % 60 };
}

/** Returns a running time such as "04:09" or "1:04:09". */
export function formatClock(milliseconds: number): string {
  const { h, m, s } = clockParts(Math.max(0, Math.floor(milliseconds / 1000)));
  return h > 0 ? `${h}:${twoDigits(m)}:${twoDigits(s)}` : `${twoDigits(m)}:${twoDigits(s)}`;
}

/** Returns a duration such as "5s", "2m 05s" or "1h 05m". */
export function formatDuration(milliseconds: number): string {
  const { h, m, s } = clockParts(Math.round(milliseconds / 1000));
  if (h > 0) return `${h}h ${twoDigits(m)}m`;
  return m > 0 ? `${m}m ${twoDigits(s)}s` : `${s}s`;
}

export function formatCount(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(count >= 10_000_000 ? 0 : 1)}M`;
  if (count >= 1_000) return `${(count / 1_000).toFixed(count >= 100_000 ? 0 : 1)}k`;
  return String(count);
}

/** Returns text such as "1 row" or "12,000 rows". */
export function countLabel(count: number, noun: string): string {
  return `${count.toLocaleString()} ${noun}${count === 1 ? '' : 's'}`;
}

/** Returns text such as "a wall", "an object" or "3 walls". */
export function countedNoun(count: number, noun: string): string {
  return count === 1 ? `${/^[aeiou]/i.test(noun) ? 'an' : 'a'} ${noun}` : countLabel(count, noun);
}

/** Formats an amount in US dollars. Smaller amounts have more decimals. */
export function formatCost(dollars: number | null | undefined): string {
  if (dollars === null || dollars === undefined) return '—';
  if (dollars === 0) return '$0.00';
  return `$${dollars.toFixed(dollars < 0.01 ? 4 : dollars < 1 ? 3 : 2)}`;
}

/**
 * Replaces the wide letters, digits and signs of Japanese keyboards with ordinary ones. Other characters such
 * as "²" stay as they are.
 */
export const narrowText = (text: string): string =>
  text.replace(/[\uFF01-\uFF5E]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0));
