import type { MachineRegistration } from '../../shared/protocol/rest';
import type { User } from './Accounts';
import type { ServiceDatabase } from './database';

export class Machines {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  register(user: User, machine: MachineRegistration): void {
    this.#database
      .prepare(
        `INSERT OR REPLACE INTO machines (id, user_id, hostname, platform, arch, app_version)
         VALUES (@machine_id, @user_id, @hostname, @platform, @arch, @app_version)`,
      )
      .run({ ...machine, user_id: user.id });
  }
}
