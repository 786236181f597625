import { afterEach, expect, test } from 'vitest'
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { noteLiveTwin } from '../lib/documents/liveTwins.ts'
import type { LiveDocument } from './liveDocument.ts'
import { RowOfDocument } from './rowOfDocument.ts'

afterEach(() => noteLiveTwin('doc', null))

test('a stored text of which nobody knows what is new is kept as a version once; what is written there from then on is shared', async () => {
  const stored = { id: 'doc', title: 'Menu', orgId: 'personal', body: { text: 'Soup' }, bodyRev: 1 }
  const versions: unknown[] = []
  answerCalls({
    documents: {
      get: () => structuredClone(stored) as never,
      updateBody: (_id: string, body: unknown, _rev: number, label?: string) => {
        versions.push([body, label])
        stored.bodyRev++
        return { ok: true, doc: structuredClone(stored) } as never
      },
    },
  })
  noteLiveTwin('doc', 'doc')
  const taken: unknown[] = []
  const live = { isCopy: () => false, takeIn: async (...bodies: unknown[]) => void taken.push(bodies) } as unknown as LiveDocument
  const row = new RowOfDocument({ id: 'doc', title: 'Menu', role: 'owner', orgId: null, body: '{"text":""}' } as LiveDocMeta)
  // Whoever follows it hears of the version too.
  for (let time = 0; time < 3; time++) await row.takeIn(live)
  stored.body = { text: 'Soup and bread' }
  await row.takeIn(live)
  expect([versions, taken.at(-1)]).toEqual([[[{ text: 'Soup' }, 'Before sync']], [{ text: 'Soup' }, { text: 'Soup and bread' }]])
})

test.each([true, false])(
  'an organisation’s document goes on from what was stored when it was opened here, if the others have that: %s',
  async (isShared) => {
    const id = `stalls ${isShared}`
    answerCalls({
      documents: { get: () => ({ id, title: 'Stalls', orgId: 'market', body: { text: 'Bread, cheese' }, bodyRev: 2 }) as never },
    })
    const [taken, opened] = [[] as unknown[], { body: { text: 'Bread' }, title: 'Stalls' }]
    let asked = 0
    // First for the text as it was opened, then for the one that is stored now.
    const isCopy = () => isShared && asked++ === 0
    const live = { isCopy, takeIn: async (...bodies: unknown[]) => void taken.push(bodies) } as unknown as LiveDocument
    await new RowOfDocument({ id, title: 'Stalls', role: 'editor', orgId: 'market', body: '{}' } as LiveDocMeta, opened).takeIn(live)
    expect(taken).toEqual(isShared ? [[{ text: 'Bread' }, { text: 'Bread, cheese' }]] : [])
  },
)
