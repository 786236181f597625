// A database belongs to the key that its second factors and links are sealed with: under another one nobody with a second factor gets in.
import type { Database } from './database.ts'
import { makeSecrets } from './secrets.ts'

export async function checkKey({ query, close }: Database, key: Buffer): Promise<void> {
  const secrets = makeSecrets(key)
  const [known] = await query<{ sealed: string }>(
    'select sealed from sealed_word union all select totp from accounts where totp is not null limit 1',
  )
  try {
    if (known) secrets.open(known.sealed)
  } catch {
    await close()
    throw new Error(
      'This database was sealed with another key. Set SERVICE_KEY to that one: it stands in the file "key" of the folder DATA.',
    )
  }
  await query('insert into sealed_word (sealed) values ($1) on conflict do nothing', [secrets.seal('')])
}
