import type { ChangeSet } from './ChangeLog';
import { referencesOf } from './references';

export type NotifiedSet = Required<Pick<ChangeSet, 'added' | 'modified' | 'deleted' | 'replaced'>>;

/** Collects reported changes, so that each element appears only once in the resulting set. */
export class NotifiedChanges {
  #added = new Set<string>();
  #changed = new Set<string>();
  #deleted = new Set<string>();
  #replaced: (readonly [old: string, now: string])[] = [];

  /** Returns false if the notification names no elements. */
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

  /** Returns the collected changes and removes them, or returns null if there are none. */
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
