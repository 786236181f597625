import { getSchema } from '@tiptap/core'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { pagesBehind } from './pageBreaks.ts'

const schema = getSchema(buildDocEditorExtensions({ interactive: false }))
const blocks = Array.from({ length: 9 }, (_, index) => schema.node('paragraph', null, schema.text(`Paragraph ${index}`)))
const before = schema.node('doc', null, blocks)
const breaks = [
  { child: 2, top: 900, offset: 0 },
  { child: 5, top: 1800, offset: 4 },
  { child: 7, top: 2700, offset: 0 },
]

test('pages stay behind the first that begins where one began before, and nowhere else', () => {
  const more = schema.node('doc', null, [...blocks.slice(0, 3), schema.node('paragraph'), ...blocks.slice(3)])
  const find = pagesBehind(more, { doc: before, breaks, shown: 9, end: 3000 }, { last: 4, end: 3025 })
  expect(find({ child: 6, top: 1825, offset: 4 }, 6)).toEqual([{ child: 8, top: 2725, offset: 0 }])
  // Another line of the same block, a block above the change, and one behind which the editor has drawn others anew.
  expect(find({ child: 6, top: 1850, offset: 9 }, 6)).toBeNull()
  expect(find({ child: 2, top: 900, offset: 0 }, 5)).toBeNull()
  expect(find({ child: 6, top: 1825, offset: 4 }, 3)).toBeNull()
  // Another change has moved the pages behind it already, or something there has grown.
  for (const [shown, end] of [
    [2, 3025],
    [9, 3060],
  ] as const)
    expect(pagesBehind(more, { doc: before, breaks, shown, end: 3000 }, { last: 4, end })({ child: 6, top: 1825, offset: 4 }, 6)).toBeNull()
})
