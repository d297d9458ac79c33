import { randomUUID } from 'node:crypto';
import type { ProjectMember } from '../../shared/protocol/rest';
import { missing } from '../failure';
import type { ServiceDatabase } from './database';

interface MemberRow extends Omit<ProjectMember, 'accepted' | 'avatar_url' | 'user_id'> {
  readonly user_id: string | null;
}

/**
 * Manages the owner and the members of projects. An invitation is accepted when someone signs in with its
 * e-mail address.
 */
export class Members {
  readonly #database: ServiceDatabase;

  constructor(database: ServiceDatabase) {
    this.#database = database;
  }

  /** Returns the owner first, then the members. */
  list(projectId: string): readonly ProjectMember[] {
    return this.#database
      .prepare<[string, string], MemberRow>(
        `SELECT users.id, users.id AS user_id, full_name, users.email, 'owner' AS role
         FROM projects JOIN users ON users.id = owner_id WHERE projects.id = ?
         UNION ALL
         SELECT invitations.id, users.id, full_name, invitations.email, 'member'
         FROM invitations LEFT JOIN users ON users.email = invitations.email WHERE project_id = ?`,
      )
      .all(projectId, projectId)
      .map((row) => ({ ...row, avatar_url: null, accepted: row.user_id !== null }));
  }

  /** Invites an e-mail address. Returns the existing member if it was invited before. */
  invite(projectId: string, email: string): ProjectMember {
    const present = () => this.list(projectId).find((member) => member.email === email);
    const known = present();
    if (known) return known;
    this.#database.prepare('INSERT INTO invitations VALUES (?, ?, ?)').run(randomUUID(), projectId, email);
    const added = present();
    if (!added) throw missing('project');
    return added;
  }

  remove(projectId: string, memberId: string): void {
    const { changes } = this.#database
      .prepare('DELETE FROM invitations WHERE project_id = ? AND id = ?')
      .run(projectId, memberId);
    if (changes === 0) throw missing('member');
  }
}
