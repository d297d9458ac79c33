import type { ShellPage } from '../shell/shell';
import type { SettingsStore } from './settings';

interface Setting {
  readonly key: string;
  readonly value: unknown;
}

/**
 * Saves a setting for each page that freezes or crashes, because the page can't do so itself. If the page
 * responds again, the setting is deleted.
 */
export class FailureSettings {
  readonly #prepared = new Map<ShellPage, Setting>();

  constructor(private readonly settings: Pick<SettingsStore, 'setSetting' | 'deleteSetting'>) {}

  /** Replaces the setting that is saved if the page fails. With null, nothing is saved. */
  prepare(page: ShellPage, key: string, value: unknown): void {
    if (!this.#prepared.has(page)) this.#follow(page);
    this.#prepared.set(page, { key, value });
  }

  #follow(page: ShellPage): void {
    const change = (work: (setting: Setting) => void) => () => {
      const setting = this.#prepared.get(page);
      if (!setting || setting.value === null) return;
      try {
        work(setting);
      } catch (error) {
        console.error('[settings] the failure of a page could not be recorded:', error);
      }
    };
    page.onFailed.on(change(({ key, value }) => this.settings.setSetting(key, value)));
    page.onRecovered.on(change(({ key }) => this.settings.deleteSetting(key)));
    page.onDestroyed.once(() => this.#prepared.delete(page));
  }
}
