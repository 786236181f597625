// Secrets sealed with a key that only the system's keyring holds. Where there is none, storing them is refused.
import { randomBytes } from 'node:crypto'
import type { Secrets } from './contract.ts'
import { openWith, sealWith } from './seal.ts'

export function makeSecrets(): Secrets {
  let asked: Promise<Buffer | null> | null = null
  const key = () => {
    asked ??= readKey().catch(() => null)
    return asked
  }
  async function needKey(): Promise<Buffer> {
    const found = await key()
    if (!found) throw new Error('This computer has no secure storage, so the secret was not saved.')
    return found
  }
  return {
    available: async () => (await key()) !== null,
    seal: async (text) => sealWith(await needKey(), text),
    open: async (sealed) => openWith(await needKey(), sealed),
  }
}

async function readKey(): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  const entry = new AsyncEntry('OmbrixDesk', 'storage key')
  const known = await entry.getPassword()
  if (known) return Buffer.from(known, 'base64')
  const made = randomBytes(32)
  await entry.setPassword(made.toString('base64'))
  // A keyring that forgets at once would lose everything sealed with this key.
  if ((await entry.getPassword()) !== made.toString('base64')) throw new Error('The keyring does not keep what it is given.')
  return made
}
