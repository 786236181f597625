// Mail tags, and the local copy of a mailbox with its full-text index.
import { type Db, ensureColumns, ensureTable } from './tools.ts'

/** The first letter of a conversation, as far as this one knows it. */
export const CONVERSATION_ROOT = "coalesce(refs ->> '$[0]', in_reply_to, message_id)"

export function ensureMailTagSchema(db: Db): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS mail_folders (id TEXT PRIMARY KEY, name TEXT NOT NULL, colour TEXT NOT NULL DEFAULT 'sky',
      rules TEXT NOT NULL DEFAULT '{}', node_id TEXT REFERENCES nodes(id) ON DELETE SET NULL, pinned TEXT NOT NULL DEFAULT '',
      excluded TEXT NOT NULL DEFAULT '', sort_order INTEGER NOT NULL DEFAULT 0, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_mail_folders_node ON mail_folders(node_id);
    CREATE INDEX IF NOT EXISTS idx_mail_folders_sort ON mail_folders(sort_order);
  `)
  // The lists hold bare numbers, which mean something in one mailbox only.
  ensureColumns(db, 'mail_folders', { lists_account: 'TEXT' })
}

export function ensureMailStoreSchema(db: Db): void {
  // The full-text row has the message's row number. It is a column of its own, because a copied database
  // renumbers rows that have none, and every index row would then stand for another message.
  ensureTable(db, 'mail_messages', {
    columns: `number INTEGER PRIMARY KEY, account_key TEXT NOT NULL, mailbox TEXT NOT NULL DEFAULT 'INBOX', uid INTEGER NOT NULL,
      message_id TEXT, from_name TEXT NOT NULL DEFAULT '', from_address TEXT NOT NULL DEFAULT '', to_text TEXT NOT NULL DEFAULT '',
      subject TEXT NOT NULL DEFAULT '', date INTEGER NOT NULL DEFAULT 0, seen INTEGER NOT NULL DEFAULT 0, flagged INTEGER NOT NULL DEFAULT 0,
      has_attachments INTEGER NOT NULL DEFAULT 0, in_reply_to TEXT, refs TEXT, headers_at INTEGER NOT NULL DEFAULT 0, body_at INTEGER`,
    later: { unsubscribe_kind: 'TEXT', unsubscribe_target: 'TEXT', one_click_unsub: 'INTEGER NOT NULL DEFAULT 0' },
    end: 'body_text TEXT, UNIQUE (account_key, mailbox, uid)',
  })
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_mail_messages_date ON mail_messages(account_key, mailbox, date DESC);
    CREATE INDEX IF NOT EXISTS idx_mail_messages_bodyless ON mail_messages(account_key, mailbox, body_at, date DESC);
    CREATE INDEX IF NOT EXISTS idx_mail_messages_id ON mail_messages(account_key, mailbox, message_id);
    CREATE INDEX IF NOT EXISTS idx_mail_messages_root ON mail_messages(account_key, mailbox, ${CONVERSATION_ROOT});
    CREATE TABLE IF NOT EXISTS mail_attachments (account_key TEXT NOT NULL, mailbox TEXT NOT NULL DEFAULT 'INBOX', uid INTEGER NOT NULL,
      filename TEXT NOT NULL DEFAULT '', content_type TEXT NOT NULL DEFAULT '', size_bytes INTEGER NOT NULL DEFAULT 0, text_content TEXT,
      extracted_at INTEGER, PRIMARY KEY (account_key, mailbox, uid, filename));
    CREATE INDEX IF NOT EXISTS idx_mail_attachments_msg ON mail_attachments(account_key, mailbox, uid);
    CREATE TABLE IF NOT EXISTS mail_sync_state (account_key TEXT NOT NULL, mailbox TEXT NOT NULL DEFAULT 'INBOX',
      headers_complete INTEGER NOT NULL DEFAULT 0, last_swept_at INTEGER NOT NULL DEFAULT 0, uid_validity INTEGER,
      PRIMARY KEY (account_key, mailbox));
    CREATE VIRTUAL TABLE IF NOT EXISTS mail_fts USING fts5(rowkey UNINDEXED, subject, sender, body, attachments);
  `)
  ensureColumns(db, 'mail_sync_state', { uid_validity: 'INTEGER' })
}
