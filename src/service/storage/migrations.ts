/**
 * Steps that update a database from any earlier version. Never change a published step, because it has
 * already run on users' machines. Add new tables and columns in a new step at the end.
 */
export const migrations: readonly string[] = [
  `
  CREATE TABLE users (
    id TEXT PRIMARY KEY,
    email TEXT NOT NULL UNIQUE,
    full_name TEXT
  ) STRICT;
  CREATE TABLE sessions (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE
  ) STRICT;
  CREATE TABLE tokens (
    hash TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions (id) ON DELETE CASCADE,
    kind TEXT NOT NULL CHECK (kind IN ('access', 'refresh')),
    expires_at INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX tokens_of_session ON tokens (session_id);
  CREATE TABLE machines (
    id TEXT NOT NULL,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    hostname TEXT NOT NULL,
    platform TEXT NOT NULL,
    arch TEXT NOT NULL,
    app_version TEXT NOT NULL,
    PRIMARY KEY (id, user_id)
  ) STRICT;

  CREATE TABLE projects (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    instructions TEXT NOT NULL DEFAULT '',
    updated_at TEXT NOT NULL
  ) STRICT;
  CREATE TABLE invitations (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    email TEXT NOT NULL,
    UNIQUE (project_id, email)
  ) STRICT;
  CREATE TABLE sources (
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    machine_id TEXT NOT NULL,
    path TEXT NOT NULL,
    kind TEXT NOT NULL,
    PRIMARY KEY (project_id, machine_id, path)
  ) STRICT;
  CREATE TABLE context_manifests (
    project_id TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
    machine_id TEXT NOT NULL,
    generated_at TEXT NOT NULL,
    entry_count INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE chats (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
    -- Null until it is set by the first message or by the user.
    name TEXT,
    model TEXT,
    reasoning_effort TEXT,
    commands TEXT NOT NULL DEFAULT '[]',
    updated_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX chats_of_project ON chats (project_id);
  CREATE TABLE runs (
    id TEXT PRIMARY KEY,
    chat_id TEXT NOT NULL REFERENCES chats (id) ON DELETE CASCADE,
    status TEXT NOT NULL,
    model TEXT NOT NULL,
    reasoning_effort TEXT NOT NULL,
    started_at TEXT NOT NULL,
    finished_at TEXT,
    duration_ms INTEGER,
    error TEXT
  ) STRICT;
  CREATE INDEX runs_of_chat ON runs (chat_id, started_at);
  CREATE TABLE messages (
    position INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    chat_id TEXT NOT NULL REFERENCES chats (id) ON DELETE CASCADE,
    user_id TEXT,
    role TEXT NOT NULL,
    content TEXT NOT NULL,
    attachments TEXT NOT NULL,
    run_id TEXT,
    created_at TEXT NOT NULL
  ) STRICT;
  CREATE INDEX messages_of_chat ON messages (chat_id);
  CREATE TABLE events (
    run_id TEXT NOT NULL REFERENCES runs (id) ON DELETE CASCADE,
    seq INTEGER NOT NULL,
    -- 1 for the first event of each tool call. Pages of the history are limited by the number of calls.
    begins_call INTEGER NOT NULL,
    frame TEXT NOT NULL,
    PRIMARY KEY (run_id, seq)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE uploads (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    mime TEXT NOT NULL,
    size INTEGER NOT NULL
  ) STRICT;
  CREATE TABLE feedback (
    position INTEGER PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    chat_id TEXT REFERENCES chats (id) ON DELETE CASCADE,
    -- Id of the message, or of the run if its response isn't a message.
    response_id TEXT,
    rating TEXT,
    body TEXT NOT NULL
  ) STRICT;
  CREATE INDEX feedback_of_chat ON feedback (chat_id);
  `,
  `
  -- Null for runs from before usage was recorded.
  ALTER TABLE runs ADD COLUMN usage TEXT;
  -- Messages of a chat as they are sent to the language model.
  CREATE TABLE conversations (
    position INTEGER PRIMARY KEY,
    chat_id TEXT NOT NULL REFERENCES chats (id) ON DELETE CASCADE,
    message TEXT NOT NULL
  ) STRICT;
  CREATE INDEX conversation_of_chat ON conversations (chat_id);
  `,
  'DROP TABLE uploads',
  'ALTER TABLE runs ADD COLUMN client_run_id TEXT',
];
