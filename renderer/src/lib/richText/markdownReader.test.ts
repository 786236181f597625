import { MarkdownManager } from '@tiptap/markdown'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'
import { createMarkdownReader, markdownSections } from './markdownReader.ts'

const PARTS = [
  'Some *words* with **bold\nones**, a [link](https://example.org/a_b) and `code`.',
  '# Heading',
  '## Another with ==colour==\nand words below',
  '- one\n- two\n\n  more of two\n  - inner',
  '- [ ] open\n- [x] done',
  'a. letters\nb. as numbers',
  '3. third\n\n   more of it\n\nwords between',
  '```sh\nfirst\n\n# no heading\n\nno paragraph here\n```',
  '~~~\n```\n\nstill code\n~~~',
  '> quoted\n\n> # again',
  '| Name | Cost |\n|---|---:|\n| Ann | 12 |',
  '<div>\nmarkup\n</div>',
  'Words\n---',
  '---',
  '\n',
  '    four blanks\n\n    again',
]

test('a long text reads in sections as it does in one go', () => {
  const options = { extensions: buildDocEditorExtensions(), markedOptions: { gfm: true, breaks: true } }
  const [reader, whole] = [createMarkdownReader(options), new MarkdownManager(options)]
  let seed = 7
  const next = () => {
    seed = (seed * 48271) % 2147483647
    return PARTS[seed % PARTS.length] ?? ''
  }
  const text = Array.from({ length: 6000 }, next).join('\n\n')
  expect(markdownSections(text).length).toBeGreaterThan(8)
  expect(reader.parse(text.replaceAll('\n', '\r\n'))).toEqual(whole.parse(text))
})

test('what reaches over the whole text keeps it in one piece', () => {
  const words = 'Words with [one] of them.\n\n'.repeat(4000)
  for (const far of ['[one]: https://example.org', '<pre>\n\nwords\n\n</pre>', '<!-- kept\n\naway -->', '- one\n  ```\n\nwords\n  ```'])
    expect(markdownSections(words + far)).toHaveLength(1)
  expect(markdownSections(`\`\`\`\n${words}`)).toHaveLength(1)
})
