// What people change in the settings holds: the look from the first frame of the next start, their keys, and the way back to a backup.
import { mkdtempSync, rmSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'
import { openShareDialog } from './publicDesk.ts'
import { atRest } from './rest.ts'

// Files are chosen below the home folder, which is therefore the test's own.
const home = mkdtempSync(join(tmpdir(), 'ombrix-home-'))
let application: Application
const start = async (folder?: string) => {
  application = await startApplication({ folder, env: { HOME: home } })
}
beforeAll(() => start())
afterAll(async () => {
  await application.end()
  rmSync(application.folder, { recursive: true, force: true })
  rmSync(home, { recursive: true, force: true })
})

const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>
const openSection = async (section: string) => {
  const { page } = application
  await page.getByTestId('open-settings').click()
  await page.getByTestId(`settings-section-${section}`).click()
}

test('dark stays dark after a restart, from the first painted frame', async () => {
  await openSection('appearance')
  await application.page.getByTestId('theme-dark').click()
  await application.page.getByRole('radio', { name: 'Roomy' }).click()
  await application.page.keyboard.press('Escape')
  await expect.poll(() => inPage('document.querySelector("[data-testid=settings]")')).toBeNull()

  await application.stop()
  await start(application.folder)
  const { page } = application
  const look = () => inPage('[document.documentElement.classList.contains("dark"), document.documentElement.dataset.density]')
  expect(await look()).toEqual([true, 'roomy'])
  const zoom = () => inPage('Math.round(document.documentElement.currentCSSZoom * 10) / 10')
  for (const [keys, expected] of [
    ['Control+=', 1.1],
    ['Control+-', 1],
    ['Control+-', 0.9],
    ['Control+0', 1],
  ] as const) {
    await page.keyboard.press(keys)
    await expect.poll(zoom).toBe(expected)
  }

  // The start is over when we come: the same page, loaded once more, tells of each frame.
  await page.addInitScript(() => {
    const frames: string[] = []
    Object.assign(globalThis, { frames })
    const note = () => {
      frames.push(getComputedStyle(document.body ?? document.documentElement).backgroundColor)
      if (frames.length < 30) requestAnimationFrame(note)
    }
    requestAnimationFrame(note)
  })
  await inPage('void setTimeout(() => location.reload(), 0)')
  await expect.poll(() => inPage('globalThis.frames?.length').catch(() => 0)).toBe(30)
  expect(await inPage('[...new Set(frames)]')).toEqual(['rgb(26, 24, 29)'])
})

test('every section can be read and used by everybody, in all themes and sizes', async () => {
  const { page } = application
  await page.evaluate((createRequire(import.meta.url)('axe-core') as { source: string }).source)
  await openSection('appearance')
  const sections = ['appearance', 'account', 'organisation', 'ai', 'templates', 'data', 'advanced']
  const faults: string[] = []
  for (const [theme, density, zoom] of [
    ['light', 'compact', 0.8],
    ['dark', 'roomy', 1.5],
    ['atelier', 'comfortable', 1],
    ['futuristic', 'comfortable', 1],
    ['gemstone', 'comfortable', 1],
  ]) {
    await page.getByTestId('settings-section-appearance').click()
    await page.getByTestId(`theme-${theme}`).click()
    await expect.poll(() => page.getByTestId(`theme-${theme}`).getAttribute('aria-pressed')).toBe('true')
    await inPage(`document.documentElement.dataset.density = '${density}'`)
    await inPage(`api.app.setZoomFactor(${zoom})`)
    for (const section of sections) {
      await page.getByTestId(`settings-section-${section}`).click()
      await atRest(page)
      const found = await inPage<string[]>(`axe.run('[data-testid=settings]', { resultTypes: ['violations'] }).then(({ violations }) =>
        violations.flatMap(({ id, nodes }) => nodes.slice(0, 3).map((node) => id + ' ' + node.target.join(' ') + ' ' + node.failureSummary)))`)
      const wide = await inPage(
        `(() => { const body = document.querySelector('[data-testid=settings-body]'); return body.scrollWidth > body.clientWidth + 1 })()`,
      )
      faults.push(...found.map((fault) => `${theme} ${section}: ${fault}`), ...(wide ? [`${theme} ${section}: wider than its room`] : []))
    }
  }
  await inPage('api.app.setZoomFactor(1)')
  await page.keyboard.press('Escape')
  expect(faults).toEqual([])
})

test('the address of an account service is still there later, and one can sign in from where a desk is shared', async () => {
  const { page } = application
  const address = page.getByTestId('service-address')
  const keep = async (text: string) => {
    await openSection('account')
    await address.fill(text)
    await address.press('Enter')
  }
  await keep('http://127.0.0.1:9')
  await page.getByText(/^Saved, but no account service answers there/).waitFor()
  await page.keyboard.press('Escape')
  await openSection('account')
  await expect.poll(() => address.inputValue()).toBe('http://127.0.0.1:9')
  await page.keyboard.press('Escape')
  await keep('')
  await page.getByText(/^Given by whoever runs the service/).waitFor()
  await page.keyboard.press('Escape')

  await inPage(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Fair' })
    await __zvNodes.getState().refresh()
    __zvView.getState().goTask(desk.id)
  })()`)
  await openShareDialog(page)
  await page.getByRole('dialog').getByRole('button', { name: 'Sign in' }).click()
  // A press reaches it only when nothing lies above it.
  await page.getByLabel('First name').click()
  for (const name of ['Sign in', 'Share this desk']) {
    await page.keyboard.press('Escape')
    await expect.poll(() => page.getByRole('dialog', { name }).count()).toBe(0)
  }
})

test('a key is saved, hinted and removed, or refused where nothing could keep it safe', async () => {
  const { page } = application
  await openSection('ai')
  await page.getByText('GIFs, photos and cut-outs').click()
  const row = page.getByTestId('api-key-pexels')
  if (await inPage<boolean>('api.settings.encryptionAvailable()')) {
    await row.getByRole('textbox').fill(' made-up-key-7a3f\n')
    await row.getByRole('button', { name: 'Save key' }).click()
    await row.getByText('7a3f').waitFor()
    expect(await inPage('api.settings.hintPexels()')).toEqual({ hasKey: true, last4: '7a3f' })
    await row.getByRole('button', { name: 'Remove' }).click()
    await page.getByRole('button', { name: 'Clear key' }).click()
    await row.getByText('Key removed.').waitFor()
  } else {
    await page.getByText('System encryption isn').waitFor()
    expect(await row.getByRole('textbox').isDisabled()).toBe(true)
    const refused = await inPage<{ ok: boolean; error: string }>(`api.settings.savePexelsKey('made-up-key')`)
    expect(refused).toMatchObject({ ok: false, error: expect.stringMatching(/^This computer has no secure storage available/) })
  }
  expect(await inPage('api.settings.hintPexels()')).toEqual({ hasKey: false, last4: null })
  await page.keyboard.press('Escape')
})

test('a backup is made and brings the workspace back, and the window starts anew with it', async () => {
  const { page } = application
  const titles = () =>
    inPage<string[]>(`api.nodes.list().then((nodes) => nodes.filter(({ kind }) => kind === 'task').map(({ title }) => title))`)
  const picker = page.getByTestId('file-picker')
  const before = [...(await titles()), 'Studio opening'].sort()
  await inPage(`api.nodes.create({ kind: 'task', title: 'Studio opening' })`)

  await openSection('data')
  await page.getByRole('button', { name: 'Export a backup' }).click()
  await picker.getByLabel('Name').fill('kept')
  await picker.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Backup saved.').waitFor()

  await inPage(`api.nodes.create({ kind: 'task', title: 'Made afterwards' })`)
  await inPage('void (globalThis.former = true)')
  await page.getByRole('button', { name: 'Restore from backup…' }).click()
  await picker.getByRole('button', { name: /^kept\.zvbackup/ }).click()
  await picker.getByRole('button', { name: 'Open', exact: true }).click()
  await page.getByRole('button', { name: 'Replace my data' }).click()
  await expect.poll(() => inPage('globalThis.former ?? null').catch(() => true)).toBeNull()
  // The new page may not have its way to the core yet.
  const restored = () =>
    titles().then(
      (all) => all.sort(),
      () => null,
    )
  await expect.poll(restored).toEqual(before)
})
