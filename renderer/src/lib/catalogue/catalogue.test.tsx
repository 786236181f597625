import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { sparklinePath } from '../page/Sparkline.tsx'
import { pickSource, readAssets } from './assets.ts'
import { entityRefForItem, resolveEntityVisual } from './entityVisual.ts'
import { keepSignIn } from './keepSignIn.ts'
import { PresetGrid } from './PresetGrid.tsx'
import { CONNECTED_APP_PRESETS } from './presets.ts'
import { SEGMENTS } from './segments.ts'
import { SUITE_FAMILIES, SUITE_PRODUCTS } from './suite.ts'

afterEach(cleanup)

test.each([
  ['tool', 'unknown', { fallback: 'build', label: 'unknown' }],
  ['app', 'toString', { fallback: 'apps', label: 'toString' }],
  ['widget', 'no-such-kind', { asset: undefined, fallback: 'widgets', label: 'no-such-kind' }],
  ['connected', 'gmail', { asset: undefined, fallback: 'mail', label: 'Gmail' }],
])('shows the %s "%s"', (kind, id, visual) => {
  expect(resolveEntityVisual(kind, id)).toEqual(visual)
})

test('found items are pictured by what opens them', () => {
  const refs = [{ kind: 'document', docType: 'sheet' }, { kind: 'event' }, { kind: 'widget', widgetKind: 'sticky' }, { kind: 'person' }]
  expect(refs.map(entityRefForItem)).toEqual([{ kind: 'app', id: 'sheets' }, { kind: 'app', id: 'calendar' }, null, null])
})

test('pictures are found by their names and picked by size', () => {
  const assets = readAssets({ './pictures/apps/mail@128.png': 'b', './pictures/apps/mail@32.png': 'a', './pictures/apps/mark.svg': 'c' })
  const mail = assets['apps/mail']
  expect([mail?.style, assets['apps/mark']?.style]).toEqual(['picture', 'glyph'])
  expect(mail && [20, 32, 64, 500].map((size) => pickSource(mail, size)?.url)).toEqual(['a', 'a', 'b', 'b'])
})

test('every product has its family, every page of a segment its words', () => {
  const families = SUITE_FAMILIES.map((family) => family.key)
  expect(SUITE_PRODUCTS.filter((product) => !families.includes(product.group))).toEqual([])
  expect(families.filter((family) => !SUITE_PRODUCTS.some((product) => product.group === family))).toEqual([])
  expect(Object.values(SEGMENTS).map((segment) => segment.apps.length)).toEqual([6, 4, 12])
  expect(Object.values(SEGMENTS).flatMap((segment) => segment.apps.filter((app) => app.icon === 'apps'))).toEqual([])
})

test('a connected application cannot be added again', () => {
  const add = vi.fn()
  const [gmail, gcal] = CONNECTED_APP_PRESETS
  render(<PresetGrid presets={CONNECTED_APP_PRESETS} existingUrls={new Set([gmail?.url ?? ''])} busyId={null} onAdd={add} />)
  fireEvent.click(screen.getByText('Gmail'))
  fireEvent.click(screen.getByText('Google Calendar'))
  expect(add.mock.calls).toEqual([[gcal]])
  screen.getByText('already added')
  screen.getByText('calendar.google.com')
})

test('sign-in details are kept when the vault takes them', async () => {
  const details = { appId: 'a', title: 'Mail', url: 'https://mail.example/', username: ' me ', password: 'x' }
  const keeper = (unlocked: boolean, entry: { id: string } | null) => ({
    isUnlocked: () => unlocked,
    addEntry: vi.fn(async () => entry),
    link: vi.fn(async () => {}),
  })
  const open = keeper(true, { id: 'v' })
  expect(await keepSignIn(details, open)).toBeNull()
  expect(open.link).toHaveBeenCalledWith('a', 'v')
  expect(await keepSignIn({ ...details, username: ' ', password: '' }, keeper(false, null))).toBeNull()
  expect(await keepSignIn(details, keeper(false, null))).toMatch(/is locked/)
  expect(await keepSignIn(details, keeper(true, null))).toMatch(/^Could not write/)
})

test('a flat line lies above the lower edge', () => {
  expect(sparklinePath([3, 3], 84, 28)).toBe('M0.0 26.0 L84.0 26.0')
  expect(sparklinePath([0, 1, 2], 84, 28)).toBe('M0.0 26.0 L42.0 14.0 L84.0 2.0')
})
