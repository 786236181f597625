import { webcrypto } from 'node:crypto'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { VaultEntry, VaultEntryDraft, VaultSecret } from '../../../shared/records/vault.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { useVaultStore } from '../lib/stores/vault.ts'
import { cleanCodeSecret, isCodeSecret, oneTimeCode, secondsLeft } from './oneTimeCode.ts'
import { autofillFromVault } from './signIn/autofill.ts'
import VaultView from './VaultView.tsx'

const SECRET = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ'

it.each([
  [59, '287082'],
  [1111111109, '081804'],
  [20000000000, '353130'],
])('makes the code of second %i', async (second, code) => {
  expect(await oneTimeCode(SECRET, second * 1000)).toBe(code)
  expect(await oneTimeCode('gezd gnbv-gy3t qojq gezdgnbvgy3tqojq==', second * 1000)).toBe(code)
})

test('a secret is known by its letters, and a period by its seconds', async () => {
  expect(['jbsw y3dp ehpk 3pxp', 'JBSWY3DPEHPK3PX', 'JBSWY3DPEHPK3PX1', ''].map(isCodeSecret)).toEqual([true, false, false, false])
  expect(cleanCodeSecret(' jbsw y3dp ')).toBe('JBSWY3DP')
  expect([30_000, 59_999, 60_000].map(secondsLeft)).toEqual([30, 1, 30])
  expect([await oneTimeCode('', 0), await oneTimeCode('0189', 0)]).toEqual([null, null])
})

// A core that keeps entries as it should, sealed by nothing but a prefix.
let core: FakeCore
let unlocked: boolean
let password: string | null
let stored: VaultEntry[]
const seal = (text: string) => ({ iv: 'iv', ciphertext: `sealed ${text}` })
const keep = (title: string, secret: VaultSecret, more: Partial<VaultEntry> = {}) =>
  stored.push({
    ...{ id: title, title, url: null, username: null, sortOrder: stored.length, createdAt: 1, updatedAt: 1 },
    ...seal(JSON.stringify(secret)),
    ...more,
  })

beforeEach(() => {
  vi.stubGlobal('crypto', webcrypto)
  unlocked = true
  password = 'kiln & glaze'
  stored = []
  useVaultStore.setState({ meta: null, unlocked: false, entries: [], initStatus: 'idle' })
  core = answerCalls({
    haptics: { available: () => false },
    vault: {
      meta: () => ({ exists: password !== null, iterations: 1, salt: '', verifierIv: '', verifierCiphertext: '' }),
      isUnlocked: () => unlocked,
      unlockMethods: () => [],
      create(given) {
        password = given
        unlocked = true
        return { ok: true }
      },
      unlock(given) {
        unlocked = given === password
        return unlocked ? { ok: true } : { ok: false, error: 'Incorrect master password.' }
      },
      lock() {
        unlocked = false
      },
      listEntries: () => (unlocked ? [...stored] : []),
      encrypt: (text) => (unlocked ? seal(text) : null),
      decrypt: (_iv, text) => (unlocked && text.startsWith('sealed ') ? text.slice(7) : null),
      createEntry({ title, ...more }: VaultEntryDraft) {
        keep(title, {}, more as Partial<VaultEntry>)
        return stored.at(-1) ?? null
      },
      updateEntry(id, patch) {
        const entry = stored.find((one) => one.id === id)
        return entry ? Object.assign(entry, patch) : null
      },
      deleteEntry(id) {
        stored = stored.filter((one) => one.id !== id)
        return true
      },
      copyForAWhile: () => {},
    },
  })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
const secretOf = (entry?: VaultEntry) => JSON.parse(entry?.ciphertext.slice(7) ?? 'null')

test('a vault is set up, locked and unlocked', async () => {
  password = null
  render(<VaultView />)
  await screen.findByText('Set up your vault')
  type('Master password', 'new secret')
  type('Confirm', 'other')
  press('Create vault')
  await screen.findByText("Passwords don't match.")
  type('Confirm', 'new secret')
  press('Create vault')
  await screen.findByText('Your vault is empty. Add your first credential to start.')
  press('Lock')
  type('Master password', (await screen.findByText('Unlock vault')) && 'wrong')
  press('Unlock')
  await screen.findByText('Incorrect master password.')
  type('Master password', 'new secret')
  press('Unlock')
  await screen.findByText('OmbrixVault')
})

test('an entry is made, found, copied, changed and deleted', async () => {
  keep('Clay shop', {}, { url: 'https://www.clay.example/account' })
  render(<VaultView />)
  await screen.findByText('clay.example')
  press(/^Copy password/)
  await screen.findByText('No password is kept here')
  press('Copy current TOTP code')
  await screen.findByText('No TOTP secret is kept here')
  press('Add')
  type('Title', ' Kiln ')
  type('Username / email', 'Ada@kiln.example')
  type('Password', ' pass word ')
  type('TOTP secret (optional)', 'short')
  press('Save')
  await screen.findByText(/should be base32/)
  type('TOTP secret (optional)', 'jbsw y3dp ehpk 3pxp')
  press('Save')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(stored.at(-1)).toMatchObject({ title: 'Kiln', url: null, username: 'Ada@kiln.example' })
  expect(secretOf(stored.at(-1))).toEqual({ password: ' pass word ', totp: 'JBSWY3DPEHPK3PXP' })

  type('Search entries', ' ADA@ ')
  expect(screen.queryByText('Clay shop')).toBeNull()
  press(/^Copy password/)
  await screen.findByText('Password copied · clears in 30s')
  press('Copy current TOTP code')
  await screen.findByText(/^Code \d{6} copied · \d+s left$/)
  expect(core.argsOf('vault:copyForAWhile')).toEqual([
    [' pass word ', 30_000],
    [expect.stringMatching(/^\d{6}$/), 30_000],
  ])

  press('Reveal')
  await screen.findByText(/^\d{3} \d{3}$/)
  press('Edit')
  await screen.findByText('Edit entry')
  type('Password', 'new')
  press('Save')
  await screen.findByText('new')
  expect(secretOf(stored.at(-1))).toEqual({ password: 'new', totp: 'JBSWY3DPEHPK3PXP' })

  press('Delete')
  await waitFor(() => expect(usePromptStore.getState().req?.title).toBe('Delete "Kiln"?'))
  usePromptStore.getState().settle('')
  await waitFor(() => expect(stored.map(({ title }) => title)).toEqual(['Clay shop']))
})

test('what was begun in one entry waits while another is looked at, until the vault is locked', async () => {
  keep('Clay shop', { password: 'old' })
  const begun = async (button: string) => {
    cleanup()
    render(<VaultView />)
    await screen.findByText('Clay shop')
    press(button)
    return ((await screen.findByLabelText('Password')) as HTMLInputElement).value
  }
  await begun('Add')
  type('Password', 'just set elsewhere')
  await begun('Edit')
  type('Password', 'newer')
  expect([await begun('Add'), await begun('Edit')]).toEqual(['just set elsewhere', 'newer'])
  type('Password', 'old')
  type('Notes (optional)', 'Ask for Ida')
  cleanup()
  stored = []
  keep('Clay shop', { password: 'set by another computer' })
  expect(await begun('Edit')).toBe('set by another computer')
  expect(screen.getByDisplayValue('Ask for Ida')).toBeTruthy()
  cleanup()
  useVaultStore.setState({ unlocked: false })
  expect([await begun('Add'), await begun('Edit')]).toEqual(['', 'set by another computer'])
})

test('the window learns that another one has locked the vault', async () => {
  keep('Kiln', { password: 'x' })
  render(<VaultView />)
  await screen.findByText('Kiln')
  unlocked = false
  press('Reveal')
  await screen.findByText('Unlock vault')
  expect(await useVaultStore.getState().addEntry({ title: 'x', secret: {} })).toBeNull()
  expect(stored).toHaveLength(1)
})

const form = '<form><input name="User_Name"><input type="password"></form>'
const runHere = (address: string) => ({
  address: () => address,
  run: async <T,>(script: string) => {
    const { hostname, protocol, port } = new URL(address)
    return new Function('location', `return ${script}`)({ hostname, protocol, port }) as T
  },
})

it.each([
  ['https://kiln.example/sign-in', 'https://www.kiln.example', true],
  ['https://id.kiln.example', 'https://kiln.example', true],
  ['https://notkiln.example', 'https://kiln.example', false],
  ['https://kiln.example.evil.example', 'https://kiln.example', false],
  ['http://kiln.example', 'https://kiln.example', false],
  ['http://kiln.example', 'http://kiln.example', true],
  ['http://127.0.0.1:8463', 'http://127.0.0.1:8461', false],
])('on %s it fills in the sign-in of %s: %s', async (address, site, filled) => {
  keep('Kiln', { password: 'it\'s "x" </script>' }, { username: 'ada' })
  document.body.innerHTML = form
  expect(await autofillFromVault(runHere(address), stored[0], site)).toBe(filled)
  const values = () => [...document.querySelectorAll('input')].map((field) => field.value)
  expect(values()).toEqual(filled ? ['ada', 'it\'s "x" </script>'] : ['', ''])
  // The page may have moved on since it was looked at.
  document.body.innerHTML = form
  const { run } = runHere(address)
  expect(await autofillFromVault({ address: () => site, run }, stored[0], site)).toBe(filled)
  document.body.innerHTML = ''
})

test('what the user has typed stays, and a locked vault fills nothing', async () => {
  keep('Kiln', { password: 'x' }, { username: 'ada' })
  document.body.innerHTML = form
  const fields = document.querySelectorAll('input')
  if (fields[0]) fields[0].value = 'bo'
  const site = 'https://kiln.example'
  unlocked = false
  expect(await autofillFromVault(runHere(site), stored[0], site)).toBe(false)
  unlocked = true
  expect(await autofillFromVault(runHere(site), stored[0], site)).toBe(true)
  expect([...fields].map((field) => field.value)).toEqual(['bo', 'x'])
  document.body.innerHTML = ''
})
