import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { handlers } from '../calls/vault.ts'
import { setActiveOrgId } from '../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { type Caller, setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { clearCopied, copyForAWhile } from './clipboard.ts'
import { createEntry, decryptWithMaster, deleteEntry, encryptWithMaster, listEntries, updateEntry } from './entries.ts'
import { aesGcmDecrypt, deriveKey } from './envelope.ts'
import { changeMasterPassword, createVault, getVaultMeta, isUnlocked, lockVault, unlockVault } from './key.ts'
import { listUnlockMethods, type UnlockMethod, unlockMethods } from './unlockMethods.ts'

const ok = { ok: true }
const failed = (error: string) => ({ ok: false, error })
const WRONG = failed('Incorrect master password.')
const PASSWORD = 'kiln & glaze'

let test: TestDatabase
let stand: StandIn
beforeEach(() => {
  test = openTestDatabase()
  stand = createStandInPlatform()
  setPlatform(stand)
})
afterEach(() => {
  test.end()
  setPlatform(null)
})

const add = (title: string, secret = `{"password":"${title}"}`) => {
  const sealed = encryptWithMaster(secret)
  return sealed && createEntry({ title, ...sealed })
}
const secrets = () => listEntries().map(({ iv, ciphertext }) => decryptWithMaster(iv, ciphertext))

it('derives and opens what other builds wrote', async () => {
  const key = await deriveKey('correct horse battery', Buffer.from('000102030405060708090a0b0c0d0e0f', 'hex'), 600_000)
  expect(key.toString('hex')).toBe('bb06c8c0b1dd5bfd4e40f4e297a2d0e64da7ef94b4b8ec20989021c8b41536ad')
  const sealed = { iv: Buffer.from('000102030405060708090a0b', 'hex').toString('base64') }
  const ciphertext = 'Uey7LJDDnE+k8e71b0lFUEk/Imdaidyb5NVkTWOFtkFJDwlk'
  expect(aesGcmDecrypt(key, { ...sealed, ciphertext })).toBe('{"password":"päss"}')
  const bytes = Buffer.from(ciphertext, 'base64')
  for (const at of [0, bytes.length - 1]) {
    const changed = Buffer.from(bytes)
    changed[at] = (changed[at] ?? 0) ^ 1
    expect(aesGcmDecrypt(key, { ...sealed, ciphertext: changed.toString('base64') })).toBeNull()
  }
  expect(aesGcmDecrypt(key, { ...sealed, ciphertext: bytes.subarray(0, -12).toString('base64') })).toBeNull()
  expect(aesGcmDecrypt(key, { iv: '', ciphertext: 'no base64 at all' })).toBeNull()
})

it('opens with the master password alone, and shows nothing while it is locked', async () => {
  expect(await unlockVault(PASSWORD)).toEqual(failed('No vault yet. Create one first.'))
  expect(await createVault('7 signs')).toEqual(failed('Master password must be at least 8 characters.'))
  expect(getVaultMeta().exists).toBe(false)
  expect(await createVault(PASSWORD)).toEqual(ok)
  expect(await createVault(PASSWORD)).toEqual(failed('Vault already exists. Use unlock instead.'))
  const entry = add('Kiln')
  expect(entry).toMatchObject({ title: 'Kiln', url: null, username: null, sortOrder: 0 })
  expect(add('Clay')?.sortOrder).toBe(1)

  lockVault()
  expect([isUnlocked(), listEntries(), add('x'), deleteEntry(entry?.id ?? ''), updateEntry(entry?.id ?? '', { title: 'x' })]).toEqual([
    false,
    [],
    null,
    false,
    null,
  ])
  expect(await unlockVault(`${PASSWORD}!`)).toEqual(WRONG)
  expect(await unlockVault(PASSWORD)).toEqual(ok)
  expect(secrets()).toEqual(['{"password":"Kiln"}', '{"password":"Clay"}'])
  test.db.exec("UPDATE vault_meta SET verifier_ciphertext = 'AAAA'")
  expect(await unlockVault(PASSWORD)).toEqual(WRONG)
})

it('stays locked when it was locked while the key was being made', async () => {
  await createVault(PASSWORD)
  lockVault()
  const opening = unlockVault(PASSWORD)
  lockVault()
  expect(await opening).toMatchObject({ ok: false })
  expect(isUnlocked()).toBe(false)
})

it('changes entries of the active organisation, and takes none that it could not open again', async () => {
  await createVault(PASSWORD)
  const { id = '', ...entry } = add('Kiln') ?? {}
  expect(createEntry({ title: 'x', iv: 'AAAA', ciphertext: 'AAAA' })).toBeNull()
  expect(updateEntry(id, { ciphertext: 'AAAA' })).toBeNull()
  const changed = updateEntry(id, { username: 'ada', url: 'https://kiln.example' })
  expect(changed).toMatchObject({ ...entry, username: 'ada', url: 'https://kiln.example', updatedAt: expect.any(Number) })
  expect(updateEntry(id, { url: null })).toMatchObject({ username: 'ada', url: null })

  setActiveOrgId('studio')
  expect([listEntries(), updateEntry(id, { title: 'x' }), deleteEntry(id)]).toEqual([[], null, false])
  expect(add('Studio')?.sortOrder).toBe(0)
  expect(await changeMasterPassword(PASSWORD, 'another one')).toEqual(ok)
  setActiveOrgId('personal')
  expect(secrets()).toEqual(['{"password":"Kiln"}'])
  expect(deleteEntry(id)).toBe(true)
  expect(listEntries()).toEqual([])
})

it('changes the master password for all entries or for none', async () => {
  await createVault(PASSWORD)
  add('Kiln')
  expect(await changeMasterPassword('not this', 'another one')).toEqual(failed('Current master password is incorrect.'))
  expect(await changeMasterPassword(PASSWORD, 'short')).toEqual(failed('New master password must be at least 8 characters.'))

  // An entry that arrives while the keys are being made must not keep the old one.
  const changing = changeMasterPassword(PASSWORD, 'another one')
  add('Late')
  expect(await changing).toEqual(ok)
  lockVault()
  expect(await unlockVault(PASSWORD)).toEqual(WRONG)
  expect(await unlockVault('another one')).toEqual(ok)
  expect(secrets()).toEqual(['{"password":"Kiln"}', '{"password":"Late"}'])

  test.db.exec("UPDATE vault_entries SET ciphertext = 'AAAA' WHERE title = 'Late'")
  const before = [getVaultMeta(), listEntries()]
  expect(await changeMasterPassword('another one', PASSWORD)).toEqual(
    failed('Could not re-encrypt an existing entry, so nothing was changed. Your vault is unchanged.'),
  )
  expect([getVaultMeta(), listEntries()]).toEqual(before)
})

it('opens by another way once that is set up, also after the master password changed', async () => {
  const caller = { window: stand.window } as Caller
  const ask = <K extends 'enrollUnlockMethod' | 'unlockWithMethod' | 'forgetUnlockMethod'>(call: K, id = 'nod') =>
    handlers[call].call(caller, id)
  let nods = true
  const nod: UnlockMethod = {
    id: 'nod',
    label: 'Nod',
    detail: '',
    unavailable: async () => null,
    authorise: async () => {
      if (!nods) throw new Error('no')
    },
  }
  const state = async () => (await listUnlockMethods()).map(({ id, available, enrolled }) => [id, available, enrolled])
  unlockMethods.push(nod)
  try {
    await createVault(PASSWORD)
    expect(await ask('enrollUnlockMethod', 'biometric')).toEqual(failed('Touch ID is macOS only.'))
    stand.secretsAvailable = false
    expect(await ask('enrollUnlockMethod')).toMatchObject({ ok: false })
    stand.secretsAvailable = true
    expect(await ask('unlockWithMethod')).toEqual(failed('Not set up on this machine.'))
    expect(await ask('enrollUnlockMethod')).toEqual(ok)
    const file = join(test.folder, 'vault-unlock.json')
    const old = readFileSync(file)
    await changeMasterPassword(PASSWORD, 'another one')
    lockVault()
    expect(await ask('enrollUnlockMethod')).toEqual(failed('Unlock the vault first.'))
    nods = false
    expect(await ask('unlockWithMethod')).toEqual({ ok: false, error: 'Cancelled.', cancelled: true })
    nods = true
    expect(await ask('unlockWithMethod')).toEqual(ok)
    expect(isUnlocked()).toBe(true)

    writeFileSync(file, old)
    expect(await ask('unlockWithMethod')).toEqual(failed('Stored key no longer matches this vault.'))
    expect(await state()).toEqual([
      ['biometric', false, false],
      ['nod', true, false],
    ])
    writeFileSync(file, '{"v":1,"wra')
    expect(await state()).toContainEqual(['nod', true, false])
  } finally {
    unlockMethods.pop()
  }
})

it('takes a copied secret off the clipboard, and nothing that was copied since', async () => {
  const text = async () => Buffer.from((await stand.clipboard.read('text/plain', 100)) ?? []).toString()
  await copyForAWhile('first', 60_000)
  await clearCopied()
  expect(await text()).toBe('')
  await copyForAWhile('second', 60_000)
  await stand.clipboard.write([{ type: 'text/plain', bytes: Buffer.from('a line of my own') }])
  await clearCopied()
  expect(await text()).toBe('a line of my own')
  await copyForAWhile('third', 60_000)
  await stand.emit('quit')
  expect(await text()).toBe('')
})
