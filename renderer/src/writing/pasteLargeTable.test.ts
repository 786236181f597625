import { Editor } from '@tiptap/core'
import { expect, test, vi } from 'vitest'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { embedPlaces } from './nodes/embeds.tsx'
import { takeLargeTable } from './pasteLargeTable.ts'

test('thousands of cells become a sheet that the text shows; fewer stay with the text', async () => {
  const core = answerCalls({ documents: { create: (draft) => ({ ...draft, id: 'new' }) as never, list: () => [] } })
  const editor = new Editor({ element: document.createElement('div'), extensions: buildDocEditorExtensions({ more: [embedPlaces] }) })
  const copied = (rows: number) => ({ text: 'Clay\t=1+1\n'.repeat(rows), html: '', pictures: [] })
  expect(takeLargeTable(editor, copied(2000))).toBe(false)
  expect(takeLargeTable(editor, { ...copied(0), text: 'A line of prose.\n'.repeat(6000) })).toBe(false)
  expect(takeLargeTable(editor, copied(4000))).toBe(true)
  await vi.waitFor(() => expect(editor.getJSON().content?.[0]).toMatchObject({ type: 'widgetEmbed', attrs: { widgetId: 'doc:new' } }))
  const [[draft] = []] = core.argsOf('documents:create') as [{ body: { sheets: { rows: string[][] }[] } }][]
  expect([draft?.body.sheets[0]?.rows.length, draft?.body.sheets[0]?.rows.at(-1)]).toEqual([4000, ['Clay', '=1+1']])
  editor.destroy()
})
