import { binaryKindOf } from '../../shared/binaryFiles';
import { fileLink } from './markdown';
import { type Turn, Unable } from './Turn';

/** Throws if the file can't hold plain text. `purpose` is what the agent was about to do, as in "read". */
export function requireText(turn: Turn, file: string, purpose: string): void {
  const kind = binaryKindOf(file);
  if (kind === null) return;
  const link = fileLink(turn.workplace.nameOf(file), file);
  throw new Unable(`I can’t ${purpose} ${kind}, only plain text. Open it yourself: ${link}`);
}
