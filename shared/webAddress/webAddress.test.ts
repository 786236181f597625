import { expect, it } from 'vitest'
import { officialEmbedFor } from './embeds.ts'
import { resolveOpenTarget } from './openTarget.ts'
import { normalizePresentation } from './presentation.ts'
import { toHttpUrl } from './toHttpUrl.ts'

it.each([
  ['example.org/a b', 'https://example.org/a%20b'],
  [' HTTP://Example.org ', 'http://example.org/'],
  ['localhost:3000/x', 'http://localhost:3000/x'],
  ['ftp://example.org', undefined],
  ['//example.org', undefined],
  ['\\\\server\\share', undefined],
  ['https://me:secret@example.org', undefined],
  ['me@example.org', undefined],
  ['javascript:alert(1)', undefined],
  ['   ', undefined],
  [17, undefined],
])('reads the address %j', (text, href) => {
  expect(toHttpUrl(text)?.href).toBe(href)
})

const hash = '0123456789abcdef0123456789abcdef'
const chart = (symbol: string) =>
  `https://s.tradingview.com/widgetembed/?interval=D&symboledit=1&saveimage=0&hideideas=1&theme=light&style=1&timezone=exchange&withdateranges=1&locale=en${symbol}`

it.each([
  ['https://www.youtube.com/watch?v=abcdefghijk&t=1h2m3s', 'https://www.youtube-nocookie.com/embed/abcdefghijk?start=3723'],
  ['https://youtu.be/abcdefghijk?t=0', 'https://www.youtube-nocookie.com/embed/abcdefghijk'],
  ['https://m.youtube.com/shorts/abcdefghijk?t=later', 'https://www.youtube-nocookie.com/embed/abcdefghijk'],
  ['https://youtube.com/watch?v=abcdefghij', undefined],
  ['https://youtube.com/playlist?list=PL12', 'https://www.youtube-nocookie.com/embed/videoseries?list=PL12'],
  [`https://youtube.com/playlist?list=${'a'.repeat(65)}`, undefined],
  ['http://www.youtube.com/watch?v=abcdefghijk', undefined],
  ['https://vimeo.com/123456/abcdef0123', 'https://player.vimeo.com/video/123456?h=abcdef0123'],
  [`https://www.loom.com/share/${hash}/`, `https://www.loom.com/embed/${hash}`],
  ['https://open.spotify.com/intl-de/track/0123456789abcdefABCDEF', 'https://open.spotify.com/embed/track/0123456789abcdefABCDEF'],
  ['https://de.tradingview.com/symbols/NASDAQ-AAPL/', chart('&symbol=NASDAQ%3AAAPL')],
  ['https://www.tradingview.com/symbols/eurusd', chart('&symbol=EURUSD')],
  [`https://www.tradingview.com/chart/x/?symbol=${'A'.repeat(21)}`, chart('')],
  ['https://example.org/watch?v=abcdefghijk', undefined],
])('finds the player of %s', (page, embedUrl) => {
  expect(officialEmbedFor(page)?.embedUrl).toBe(embedUrl)
})

it('keeps the sound settings of a shared desk', () => {
  const picture = { id: 'sitepic-a', width: 800, height: 600, capturedAt: 1 }
  const sites = {
    a: { url: 'example.org', show: 'picture', picture, extra: 1 },
    b: { url: 'example.org', show: 'picture', picture },
    c: { url: 'example.org', show: 'auto' },
    'd e': { url: 'example.org', show: 'live' },
  }
  const link = { url: 'https://example.org/', show: 'link' }
  expect(normalizePresentation({ view: 'columns', lockView: true, columns: { wide: 1 }, sites })).toEqual({
    view: 'columns',
    lockView: true,
    columns: { wide: 1 },
    sites: { a: { url: link.url, show: 'picture', picture }, b: link },
  })
  expect(normalizePresentation({ sites, lockView: true, columns: { text: 'x'.repeat(70_000) } }, true)).toBeNull()
  expect(normalizePresentation([])).toBeNull()
})

it('opens a room with one live desk as that desk', () => {
  const nodes = [
    { id: 'old', kind: 'task', archived: true, parentId: 'quiet' },
    { id: 'one', kind: 'task', parent_id: 'single' },
    { id: 'two', kind: 'task', parentId: 'busy' },
    { id: 'three', kind: 'task', parentId: 'busy' },
    { id: 'item', kind: 'work_item', parentId: 'one' },
    ...['quiet', 'single', 'busy'].map((id) => ({ id, kind: 'folder' })),
  ]
  const open = (id?: string) => resolveOpenTarget(nodes, id)
  expect([open(), open('single'), open('busy'), open('quiet'), open('old'), open('item'), open('gone')]).toEqual([
    { kind: 'desk', id: 'one' },
    { kind: 'desk', id: 'one' },
    { kind: 'room', id: 'busy' },
    { kind: 'room', id: 'quiet' },
    { kind: 'desk', id: 'old' },
    null,
    null,
  ])
})
