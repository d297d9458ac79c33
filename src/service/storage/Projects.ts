import { randomUUID } from 'node:crypto';
import { inTransaction } from '../../node/sqlite';
import type {
  ContextManifest,
  ProjectDetail,
  ProjectSource,
  ProjectSummary,
} from '../../shared/protocol/rest';
import { missing, ServiceFailure } from '../failure';
import type { User } from './Accounts';
import { emptyLog, type ServiceDatabase } from './database';

const SUMMARY = `
  SELECT projects.id, name, instructions, updated_at, 0 AS total_cost_usd,
    CASE WHEN owner_id = @user THEN 'owner' ELSE 'member' END AS role
  FROM projects
  WHERE (owner_id = @user OR id IN (SELECT project_id FROM invitations WHERE email = @email))`;

export class Projects {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  list(user: User): readonly ProjectSummary[] {
    return this.#database
      .prepare<[{ user: string; email: string }], ProjectSummary>(`${SUMMARY} ORDER BY updated_at DESC`)
      .all({ user: user.id, email: user.email });
  }

  /** Returns a project. Throws unless the user owns it or is a member. */
  get(user: User, id: string): ProjectSummary {
    const project = this.#database
      .prepare<[{ user: string; email: string; id: string }], ProjectSummary>(
        `${SUMMARY} AND projects.id = @id`,
      )
      .get({ user: user.id, email: user.email, id });
    if (!project) throw missing('project');
    return project;
  }

  getOwned(user: User, id: string): ProjectSummary {
    const project = this.get(user, id);
    if (project.role === 'owner') return project;
    throw new ServiceFailure(403, 'forbidden', 'Only the owner of the project can do this.');
  }

  detail(user: User, id: string): ProjectDetail {
    const project = this.get(user, id);
    const sources = this.#database
      .prepare<[string], ProjectSource>('SELECT machine_id, path, kind FROM sources WHERE project_id = ?')
      .all(id);
    const manifest = this.#database
      .prepare<[string], ContextManifest>(
        'SELECT machine_id, generated_at, entry_count FROM context_manifests WHERE project_id = ?',
      )
      .get(id);
    return { ...project, sources, context_manifest: manifest ?? null };
  }

  /** Returns the instructions that the agent gets with every message. */
  instructions(id: string): string {
    return (
      this.#database
        .prepare<[string], { readonly instructions: string }>(
          'SELECT instructions FROM projects WHERE id = ?',
        )
        .get(id)?.instructions ?? ''
    );
  }

  create(user: User, name: string): ProjectSummary {
    const id = randomUUID();
    this.#database
      .prepare('INSERT INTO projects (id, owner_id, name, updated_at) VALUES (?, ?, ?, ?)')
      .run(id, user.id, name, new Date().toISOString());
    return this.get(user, id);
  }

  change(
    id: string,
    { name, instructions }: { readonly name?: string; readonly instructions?: string },
  ): void {
    this.#database
      .prepare(
        `UPDATE projects SET name = coalesce(?, name), instructions = coalesce(?, instructions), updated_at = ?
         WHERE id = ?`,
      )
      .run(name ?? null, instructions ?? null, new Date().toISOString(), id);
  }

  remove(id: string): void {
    this.#database.prepare('DELETE FROM projects WHERE id = ?').run(id);
    emptyLog(this.#database);
  }

  /** Replaces the folders of this machine. Those of other machines stay. */
  setSources(id: string, machineId: string, sources: readonly Omit<ProjectSource, 'machine_id'>[]): void {
    inTransaction(this.#database, () => {
      this.#database
        .prepare('DELETE FROM sources WHERE project_id = ? AND machine_id = ?')
        .run(id, machineId);
      const add = this.#database.prepare('INSERT OR REPLACE INTO sources VALUES (?, ?, ?, ?)');
      for (const { path, kind } of sources) add.run(id, machineId, path, kind);
    });
  }

  /** Stores only the time and size of the file listing. The local agent reads the folder itself. */
  setContextManifest(id: string, manifest: ContextManifest): void {
    this.#database
      .prepare('INSERT OR REPLACE INTO context_manifests VALUES (?, ?, ?, ?)')
      .run(id, manifest.machine_id, manifest.generated_at, manifest.entry_count);
  }
}
