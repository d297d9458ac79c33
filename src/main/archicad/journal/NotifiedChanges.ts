import type { ChangeSet } from '../parts';
import { referencesOf } from './references';

export type NotifiedSet = Required<Pick<ChangeSet, 'added' | 'modified' | 'deleted' | 'replaced'>>;

/** Gathers what Archicad reports, so that each element stands once in the set that a burst becomes. */
export class NotifiedChanges {
  #added = new Set<string>();
  #changed = new Set<string>();
  #deleted = new Set<string>();
  #replaced: (readonly [old: string, now: string])[] = [];

  /** False when the notification names no element. */
  collect(notification: Readonly<Record<string, unknown>>): boolean {
    const added = referencesOf(notification.newElements);
    const changed = referencesOf(notification.changedElements);
    const deleted = referencesOf(notification.deletedElements);
    for (const { guid, old } of added) {
      this.#added.add(guid);
      this.#deleted.delete(guid);
      this.#replace(old, guid);
    }
    for (const { guid, old } of changed) {
      if (!this.#added.has(guid)) this.#changed.add(guid);
      this.#deleted.delete(guid);
      this.#replace(old, guid);
    }
    for (const { guid } of deleted) this.#remove(guid);
    return added.length + changed.length + deleted.length > 0;
  }

  /** Hands out what was gathered and begins anew; null when there is nothing. */
  take(): NotifiedSet | null {
    const set = {
      added: [...this.#added],
      modified: [...this.#changed],
      deleted: [...this.#deleted],
      replaced: this.#replaced,
    };
    this.#added = new Set();
    this.#changed = new Set();
    this.#deleted = new Set();
    this.#replaced = [];
    return set.added.length + set.modified.length + set.deleted.length > 0 ? set : null;
  }

  #replace(old: string | null, now: string): void {
    if (old === null || old === now) return;
    this.#remove(old);
    this.#replaced.push([old, now]);
  }

  #remove(guid: string): void {
    this.#added.delete(guid);
    this.#changed.delete(guid);
    this.#deleted.add(guid);
  }
}
