import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { WebSurface } from '../../bridge/families/webMenu.ts'
import type { MenuEntry } from '../../shared/menus.ts'
import type { Guest, MenuClick } from '../platform/contract.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform, type StandIn } from '../platform/standIn.ts'
import { buildAppMenu, chooseFromAppMenu } from './appMenu.ts'
import { runWebItem } from './runWebItem.ts'
import { buildAppTextMenu, readOffers } from './textEntries.ts'
import { buildWebMenu } from './webEntries.ts'

let stand: StandIn
beforeEach(() => {
  stand = createStandInPlatform()
  setPlatform(stand)
})
afterEach(() => setPlatform(null))

const clicked = (more: Partial<MenuClick> = {}): MenuClick => ({
  x: 1,
  y: 2,
  selection: '',
  editable: false,
  link: '',
  source: '',
  media: 'none',
  can: { cut: false, copy: !!more.selection, paste: !!more.editable, selectAll: true },
  misspelled: '',
  suggestions: [],
  frame: null,
  ...more,
})
const outline = (entries: readonly MenuEntry[]): string[] =>
  entries.map((entry) =>
    entry === 'separator' ? '-' : 'entries' in entry ? `${entry.label} >` : entry.enabled ? entry.label : `(${entry.label})`,
  )
const desks = Array.from({ length: 9 }, (_, k) => ({ id: `d${k}`, title: k ? `Desk ${k}` : ' ' }))
const web = (surface: WebSurface, click: Partial<MenuClick>, more = {}) =>
  buildWebMenu(clicked(click), { surface, canGoBack: true, canGoForward: false, development: false, ...more }, 'linux')

it.each<[string, WebSurface, Partial<MenuClick>, string[]]>([
  ['an empty spot of a connected app', 'connected-app', {}, ['Select all', '-', 'Back', '(Forward)', 'Reload']],
  [
    'an empty spot of a page on a desk',
    'desk',
    {},
    ['Select all', '-', 'Back', '(Forward)', 'Reload', '-', 'Add page to desk >', '-', 'More work widget actions…'],
  ],
  [
    'selected words',
    'browser',
    { selection: 'clay' },
    ['Copy', '-', 'Select all', '-', 'Ask OmbrixAssist about this', 'AI Assist >', 'Add selection to desk >'],
  ],
  [
    'a linked picture without an address',
    'popup',
    { link: 'https://a.org/', media: 'image', source: 'data:image/png;base64,AA' },
    ['Open link', 'Open link in default browser', 'Save image as…', '-', 'Copy link', 'Copy image', '(Copy image address)'],
  ],
  [
    'a misspelled word',
    'browser',
    { editable: true, misspelled: 'teh', suggestions: ['the', 'ten', 'tea', 'tech', 'meh', 'eh'] },
    ['the', 'ten', 'tea', 'tech', 'meh', 'Add to dictionary', '-', '(Cut)', '(Copy)', 'Paste', 'Paste as plain text', '-', 'Select all'],
  ],
])('offers for %s', (_name, surface, click, expected) => {
  expect(outline(web(surface, click, surface === 'desk' || surface === 'browser' ? { desks } : {}))).toEqual(expected)
})

it('lists eight desks, then the choice of all', () => {
  const page = web('desk', {}, { desks }).find((entry) => entry !== 'separator' && 'entries' in entry)
  const rows = typeof page === 'object' && 'entries' in page ? page.entries : []
  expect(outline(rows).slice(0, 4)).toEqual(['New desk…', '-', 'Untitled desk', 'Desk 1'])
  expect([rows.length, outline(rows).at(-1)]).toEqual([12, 'Choose a desk…'])
})

it('has a menu for text of the window only where it makes sense', () => {
  const menu = (click: Partial<MenuClick>, answer?: unknown) =>
    outline(buildAppTextMenu(clicked(click), readOffers(answer, click.selection ?? ''), 'linux'))
  expect(menu({})).toEqual([])
  expect(menu({ selection: 'clay' }, { selectedBefore: false })).toEqual([])
  expect(menu({ selection: 'clay' })).toEqual(['Copy', '-', 'Ask OmbrixAssist about this'])
  expect(menu({ selection: 'clay' }, { saveSnippet: true })).toEqual(['Copy', 'Save selection as snippet…'])
  expect(menu({ editable: true })).toEqual(['(Cut)', '(Copy)', 'Paste', 'Paste as plain text', '-', 'Select all'])
  // A selected picture has no words.
  const can = { cut: true, copy: true, paste: true, selectAll: true }
  expect(menu({ editable: true, media: 'image', can }).slice(0, 2)).toEqual(['Cut', 'Copy'])
})

it('acts on the page that was clicked, and tells the window what belongs to it', async () => {
  const did: unknown[] = []
  const guest = {
    id: 7,
    gone: false,
    window: stand.window,
    address: () => 'https://a.org/kiln',
    title: () => 'Kiln',
    replaceWord: async (word: string) => did.push(word),
    load: async (address: string) => did.push(address),
    edit: async (command: string) => did.push(command),
  } as unknown as Guest
  const run = (id: string, click: Partial<MenuClick> = {}) => runWebItem(guest, id, clicked(click))
  await run('spelling:the')
  await run('open-link', { link: 'javascript:alert(1)' })
  await run('paste')
  expect(did).toEqual(['the', 'paste'])

  await run('desk:page:new')
  await run('desk:link:d1', { link: 'file:///etc/passwd' })
  await run('ai:tone:Formal')
  await run('ai:tone:Formal', { selection: ' clay ' })
  const page = { pageUrl: 'https://a.org/kiln', pageTitle: 'Kiln' }
  expect(stand.sent.map(({ channel, values }) => [channel, values[0]])).toEqual([
    ['webMenu:command', { command: 'add-to-desk', target: 'page', desk: 'new', url: 'https://a.org/kiln', ...page }],
    ['webMenu:command', { command: 'ai', ai: 'tone:Formal', text: 'clay', ...page }],
  ])
})

it('saves a picture where the user says, and says so when there is none', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-menu-'))
  const picture = new TextEncoder().encode('GIF89a and so on')
  const guest = { gone: false, window: stand.window, read: async (from: string) => (from.startsWith('blob:') ? picture : null) }
  const save = (source: string) => runWebItem(guest as unknown as Guest, 'save-image', clicked({ source }))
  stand.answers.saveAs.push(join(folder, 'kept.gif'))
  await save('blob:https://a.org/1')
  expect(readFileSync(join(folder, 'kept.gif'), 'utf8')).toBe('GIF89a and so on')
  await save('https://a.org/gone.png')
  const asked = stand.asked.map(([what, how]) => [
    what,
    (how as { startAt?: string; text?: string }).text ?? basename((how as { startAt: string }).startAt),
  ])
  expect(asked).toEqual([
    ['dialogs.saveAs', 'image.gif'],
    ['dialogs.ask', 'This picture could not be downloaded.'],
  ])
  rmSync(folder, { recursive: true })
})

it('builds the menu bar of each system', async () => {
  const facts = { mac: false, name: 'OmbrixDesk', development: false }
  const menus = buildAppMenu(facts)
  expect(menus.map((menu) => menu.label)).toEqual(['File', 'Edit', 'View', 'Window', 'Help'])
  expect(buildAppMenu({ ...facts, mac: true })[0]?.label).toBe('OmbrixDesk')
  const view = menus[2]?.entries.filter((entry) => entry !== 'separator' && 'id' in entry && !entry.hidden) ?? []
  expect(outline(view)).toEqual(['Zoom In', 'Zoom Out', 'Actual Size', 'Toggle Full Screen'])
  await chooseFromAppMenu('zoom-out', stand.window, facts)
  await chooseFromAppMenu('whats-new', stand.window, facts)
  expect(stand.sent.map(({ channel, values }) => [channel, ...values])).toEqual([['app:zoom', 'out'], ['app:show-whats-new']])
})
