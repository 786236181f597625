import { getSchema } from '@tiptap/core'
import { expect, test } from 'vitest'
import { ReadyBody } from '../lib/documentSaver/readyBody.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { textBody } from './textBody.ts'

test('a body in bytes says what the body says, with and without what lies around the text', () => {
  const schema = getSchema(buildDocEditorExtensions({ interactive: false }))
  const gone = { type: 'widget-of-tomorrow', attrs: { a: 1 } }
  const content = [
    { type: 'heading', attrs: { level: 2 }, content: [{ type: 'text', text: '“Tea” & more 🍵' }] },
    { type: 'paragraph', content: [{ type: 'text', text: 'é ß \u0800 漢字 \ud83c \u07ff' }] },
    { type: 'unknownBlock', attrs: { part: gone } },
  ]
  const doc = schema.nodeFromJSON({ type: 'doc', content })
  for (const around of [null, {}, { headingStyles: {}, doc: 'old', page: { size: 'a4' } }]) {
    const body = textBody(doc, around) as (takes?: { ready: boolean }) => unknown
    const ready = body({ ready: true })
    expect(ready).toBeInstanceOf(ReadyBody)
    expect((ready as ReadyBody).read()).toEqual(JSON.parse(JSON.stringify(body())))
    expect(JSON.stringify(body())).toContain(JSON.stringify(gone))
  }
})
