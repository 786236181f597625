import { expect, test } from 'vitest'
import { describeShortcut, normalizeShortcutUrl, type ShortcutLookup } from './shortcuts.ts'
import { readShortcutBox, shortcutKey } from './types.ts'

test.each<[string, string | null]>([
  ['example.com', 'https://example.com/'],
  ['localhost:3000/a', 'http://localhost:3000/a'],
  ['HTTP://Example.com', 'http://example.com/'],
  ['two words.com', null],
  ['example', null],
  ['.example.com', null],
  ['example.com.', null],
  ['ftp://example.com', null],
  ['javascript:alert(1)', null],
])('the address "%s"', (typed, url) => expect(normalizeShortcutUrl(typed)).toBe(url))

const lookup: ShortcutLookup = {
  node: (id) => (id === 'gone' ? null : { title: 'Studio', archived: id === 'old', parentTitle: 'Pottery' }),
  document: () => null,
  app: () => null,
  widget: (id) => (id === 'gone' ? null : { title: 'Glazes' }),
}
test('what is gone keeps its name and says so', () => {
  const face = (shortcut: Parameters<typeof describeShortcut>[0]) => {
    const { label, caption, alive } = describeShortcut(shortcut, lookup)
    return [label, caption, alive]
  }
  expect(face({ kind: 'desk', nodeId: 'a', label: 'Old name' })).toEqual(['Studio', 'Desk · Pottery', true])
  expect(face({ kind: 'desk', nodeId: 'old' })).toEqual(['Studio', 'Desk · Pottery', false])
  expect(face({ kind: 'room', roomId: 'gone', label: 'Atelier' })).toEqual(['Atelier', 'Room', false])
  const onDesk = { kind: 'desk-widget', nodeId: 'a', label: 'Colours' } as const
  expect(face({ ...onDesk, widgetId: 'b' })).toEqual(['Glazes', 'On Studio', true])
  expect(face({ ...onDesk, widgetId: 'gone' })).toEqual(['Colours', 'On Studio', false])
  expect(face({ kind: 'url', url: 'https://www.example.com/', label: 'example.com' })).toEqual(['example.com', 'Website', true])
  expect(face({ kind: 'url', url: 'https://example.com/', label: 'My page' })).toEqual(['My page', 'example.com', true])
})

test('a stored box keeps each target once and drops what it does not know', () => {
  const url = { kind: 'url', url: 'https://example.com/' } as const
  const { targets } = readShortcutBox({ targets: [url, { ...url, label: 'again' }, { kind: 'planet', id: 'x' }, { kind: 'desk' }, null] })
  expect(targets).toEqual([url])
  expect(shortcutKey({ kind: 'desk-widget', nodeId: 'a', widgetId: 'b' })).toBe('deskwidget:a:b')
})
