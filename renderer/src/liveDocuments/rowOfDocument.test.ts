import { afterEach, expect, test } from 'vitest'
import type { LiveDocMeta } from '../../../shared/service/liveDocuments.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { DocumentSaver } from '../lib/documentSaver/documentSaver.ts'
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

test('a text that is taken back here is taken back for the others; a late copy of theirs that reads the same takes nothing away', async () => {
  const stored = { id: 'list', title: 'List', orgId: 'market', body: { text: 'Bread' }, bodyRev: 1 }
  const put = (text: string) => {
    Object.assign(stored, { body: { text }, bodyRev: stored.bodyRev + 1 })
    return structuredClone(stored) as never
  }
  answerCalls({
    documents: {
      get: () => structuredClone(stored) as never,
      updateBody: (_id: string, body: unknown, rev: number) =>
        (rev === stored.bodyRev
          ? { ok: true, doc: put((body as { text: string }).text) }
          : { ok: false, reason: 'stale', current: structuredClone(stored) }) as never,
    },
  })
  const taken: string[] = []
  const takeIn = async (...bodies: unknown[]) => void taken.push(bodies.map((body) => (body as { text: string }).text).join(' → '))
  // All that is written here has been copied before.
  const live = { isCopy: () => true, takeIn, stored: async () => stored.body } as unknown as LiveDocument
  const row = new RowOfDocument({ id: 'list', title: 'List', role: 'editor', orgId: 'market', body: '{}' } as LiveDocMeta)
  const read = async () => {
    await row.takeIn(live)
    return taken.splice(0)
  }
  const write = async (text: string) => {
    const saver = new DocumentSaver(structuredClone(stored))
    saver.change({ text })
    await saver.close()
  }
  expect(await read()).toEqual([])
  await write('Bread, milk')
  expect(await read()).toEqual(['Bread → Bread, milk'])
  await write('Bread, m')
  await write('Bread')
  expect([await read(), await read()]).toEqual([['Bread, milk → Bread'], []])
  put('Bread, milk')
  expect(await read()).toEqual([])
  // One that came unseen, with something written upon it: what it lacks is nobody's doing.
  put('Bread')
  await write('Bread, tea')
  expect([await read(), await read()]).toEqual([['Bread → Bread, tea'], []])
})

test('a document that comes out of the trash gets what was written in the shared one meanwhile', async () => {
  const stored = { id: 'plan', title: 'Plan', orgId: 'market', body: { text: 'Bring cups' }, bodyRev: 4 }
  answerCalls({
    documents: {
      get: () => structuredClone(stored) as never,
      keepLiveCopy: (_id: string, body: unknown) => {
        Object.assign(stored, { body, bodyRev: stored.bodyRev + 1 })
        return { ok: true, doc: structuredClone(stored) } as never
      },
    },
  })
  const written = { text: 'Bring cups and plates' }
  const live = { isCopy: () => true, noteCopy() {}, stored: async () => written } as unknown as LiveDocument
  const row = new RowOfDocument({ id: 'plan', title: 'Plan', role: 'editor', orgId: 'market', body: '{}' } as LiveDocMeta)
  await row.takeIn(live)
  row.keep(live, written, true)
  await row.takeIn(live, true)
  expect([stored.body, stored.bodyRev]).toEqual([written, 5])
  Object.assign(stored, { body: { text: 'Bring cups' }, bodyRev: 6 })
  for (let time = 0; time < 2; time++) await row.takeIn(live, true)
  expect([stored.body, stored.bodyRev]).toEqual([written, 7])
})
