import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { Handler } from './contract.ts'
import { dressPage } from './firstLook.ts'
import type { Link } from './link.ts'
import { keepOpeningPicture } from './openingPicture.ts'

const folder = mkdtempSync(join(tmpdir(), 'ombrix-opening-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const PAGE = '<html lang="en"><body><div id="root"></div></body></html>'

test.each([
  [{}, 'as-system', ''],
  [{ 'zv.theme.mode': '"dark"' }, 'dark', ''],
  [{ 'zv.theme.mode': '"gemstone"', 'zv.uiZoom': '1.25' }, 'dark gemstone', ' style="--zv-zoom: 1.25"'],
  [{ 'zv.theme.mode': '"><script>"', 'zv.uiZoom': '"1; } body {"' }, 'as-system', ''],
])('the page is sent with the stored theme and size: %o', (stored, classes, style) => {
  expect(dressPage(PAGE, new Map(Object.entries(stored)))).toMatch(
    new RegExp(`^<html class="${classes}"( data-platform="darwin")?${style} lang="en">`),
  )
})

test('the window opens with the picture of home, unless home would look otherwise by now or the picture is damaged', async () => {
  const calls = new Map<string, Handler>()
  const link = { serveOwn: (name: string, handler: Handler) => void calls.set(name, handler) } as Link
  const file = join(folder, 'picture.json')
  const opening = keepOpeningPicture(file, link, () => [])
  const stored = new Map([
    ['zv.theme.mode', '"dark"'],
    ['zv.mail.draft', 'Dear Ann'],
  ])
  expect(opening.putInto(PAGE, stored)).toBe(PAGE)

  const facts = { width: 1400, height: 800, density: 1, dark: false, settings: { 'zv.theme.mode': '"dark"' } }
  await calls.get('opening.keep')?.({} as Parameters<Handler>[0], [new Uint8Array([1, 2, 3]), facts])
  const page = opening.putInto(PAGE, stored)
  expect(page).toMatch(/\(width: 1400px\)[\s\S]+src="data:image\/webp;base64,AQID"><\/body>/)
  expect(opening.putInto(PAGE, new Map([...stored, ['ombrix.home.home', '{}']]))).toBe(PAGE)

  writeFileSync(file, '{"width": ')
  expect(opening.putInto(PAGE, stored)).toBe(PAGE)
  await expect.poll(() => readdirSync(folder)).toEqual([])
})
