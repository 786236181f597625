import { afterEach, expect, test } from 'vitest'
import { answerWith } from '../runtime/testing/index.ts'
import { expandMindMapNode } from './expandIdea.ts'

let client: ReturnType<typeof answerWith> | undefined
afterEach(() => client?.end())

test.each([
  [
    '```json\n[{"label":" Pack ","kind":"Task","rationale":"Soon"},{"label":" "},7,{"label":"Where","kind":"note"}]\n```',
    {
      ok: true,
      children: [
        { label: 'Pack', kind: 'task', rationale: 'Soon' },
        { label: 'Where', kind: 'idea' },
      ],
    },
  ],
  ['[]', { ok: true, children: [] }],
  ['I cannot', { ok: false, error: 'Claude did not return a JSON array.', reason: 'parse' }],
  ['[{]', { ok: false, reason: 'parse' }],
])('branches from %s', async (reply, expected) => {
  client = answerWith([reply])
  expect(await expandMindMapNode({ rootPath: ['Trip'], nodeLabel: 'Lake', nodeKind: 'question' })).toMatchObject(expected)
  expect(client.bodies[0]?.messages[0]?.content).toContain('Trip → Lake\nCurrent node kind: question\nPropose')
})
