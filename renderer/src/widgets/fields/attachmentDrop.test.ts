import { expect, test } from 'vitest'
import { collectDropItems, describeDropOutcome, type IngestService, ingestDropItems } from './attachmentDrop.ts'

const file = (name: string) => new File(['x'], name, { type: 'image/png' })
const drop = (texts: Record<string, string>, files: File[] = []) =>
  ({ files, getData: (type: string) => texts[type] ?? '' }) as unknown as DataTransfer

test.each([
  ['files win over their address', drop({ 'text/uri-list': 'https://a.example/b.png' }, [file('b.png')]), 1, [], []],
  [
    'pictures of a page',
    drop({ 'text/html': '<p><img src=" https://a.example/1.png "><img srcset="/x, y.png 2x"><img src="blob:https://a/1">' }),
    0,
    ['https://a.example/1.png'],
    ['/x', 'blob:https://a/1'],
  ],
  ['a list of addresses', drop({ 'text/uri-list': '# one\r\nhttps://a.example/1.png' }), 0, ['https://a.example/1.png'], []],
  ['words are no address', drop({ 'text/plain': 'two words' }), 0, [], []],
  ['nor is a script', drop({ 'text/plain': 'javascript:alert(1)' }), 0, [], ['javascript:alert(1)']],
])('%s', (_, data, files, urls, refused) => {
  const items = collectDropItems(data)
  expect([items.files.length, items.urls, items.refused]).toEqual([files, urls, refused])
})

test('what cannot be stored is named, and the rest is attached', async () => {
  const service: IngestService = {
    ingestBuffer: async ({ originalName }) => {
      if (originalName === 'bad.png') throw new Error('The disk is full.')
      return { id: originalName }
    },
  }
  const items = { files: [file('a.png'), file('bad.png'), file('c.png')], urls: [], refused: [] }
  const result = await ingestDropItems(items, service)
  expect(result.ids).toEqual(['a.png', 'c.png'])
  expect(describeDropOutcome(items, result)).toBe('Attached 2 of 3. Could not attach bad.png. The disk is full.')
  const page = { files: [], urls: ['https://www.a.example/1.png'], refused: [] }
  expect(describeDropOutcome(page, await ingestDropItems(page, service))).toMatch(/^Could not attach the image from a\.example\. /)
  expect(describeDropOutcome({ files: [], urls: [], refused: ['blob:x'] })).toMatch(/only inside its page/)
})
