import { parentPath } from '../files/paths';

function homeRelativePath(path: string, home: string): string {
  const base = home.replace(/[/\\]+$/, '');
  if (base === '' || !path.startsWith(base)) return path;
  const rest = path.slice(base.length);
  return rest === '' || /^[/\\]/.test(rest) ? `~${rest}` : path;
}

/** Returns the parent folder of a recent project, with `~` for the home folder. */
export function recentFolderLocation(path: string, home: string): string {
  return homeRelativePath(parentPath(path), home);
}
