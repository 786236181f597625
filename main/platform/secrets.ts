// Secrets sealed with a key that only the system's keyring holds. Where there is none, storing them is refused.
import { randomBytes } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import type { Secrets } from './contract.ts'
import { openWith, sealWith } from './seal.ts'

/** A keyring that is locked now may be unlocked when the user tries again. Many ask at the start, and the system would ask them each time. */
const REFUSAL_HOLDS_MS = 5000
/** Longer than another start takes from finding no key to writing its own. */
const SETTLES_MS = 500

interface Entry {
  getPassword(): Promise<string | null | undefined>
  setPassword(password: string): Promise<void>
}
async function systemEntry(): Promise<Entry> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  return new AsyncEntry('OmbrixDesk', 'storage key')
}

export function makeSecrets(openEntry = systemEntry): Secrets {
  let asked: Promise<Buffer | null> | null = null
  const refuse = () => {
    setTimeout(() => {
      asked = null
    }, REFUSAL_HOLDS_MS).unref()
    return null
  }
  const key = () => {
    asked ??= openEntry().then(readKey).catch(refuse)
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

async function readKey(entry: Entry): Promise<Buffer> {
  const known = await entry.getPassword()
  if (known) return Buffer.from(known, 'base64')
  await entry.setPassword(randomBytes(32).toString('base64'))
  // Two first starts at once each write a key: both go on with the one that stays.
  await pause(SETTLES_MS)
  const kept = await entry.getPassword()
  // A keyring that forgets at once would lose everything sealed with this key.
  if (!kept) throw new Error('The keyring does not keep what it is given.')
  return Buffer.from(kept, 'base64')
}
