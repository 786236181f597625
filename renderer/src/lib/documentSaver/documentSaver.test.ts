import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Document, DocumentDraft, DocumentSave } from '../../../../shared/records/document.ts'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { flushPage } from '../link/flush.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { useUndoStore } from '../undo/undo.ts'

const store = () => useDocumentsStore.getState()
const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
let stored: Map<string, Document>
let versions: unknown[]
/** The store listens to the first core it meets. */
const core: FakeCore = answerCalls()
/** How long the core takes to write. */
let delay = 0

const put = (id: string, body: unknown, more: Partial<Document> = {}): Document => {
  const before = stored.get(id)
  const bodyRev = before ? before.bodyRev + 1 : 0
  const document = {
    id,
    docType: 'doc',
    title: 'Budget',
    archived: false,
    createdAt: 0,
    updatedAt: 0,
    orgId: null,
    ...before,
    ...more,
    body,
    bodyRev,
  }
  stored.set(id, document as Document)
  return document as Document
}
const bodies = () => Object.fromEntries([...stored.values()].map(({ title, body }) => [title, body]))

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  delay = 0
  stored = new Map()
  versions = []
  put('a', 'first')
  core.asked.length = 0
  core.answer({
    documents: {
      list: () => [],
      listTrashed: () => [],
      get: (id: string) => stored.get(id) ?? null,
      about: (id: string) => (stored.get(id) as (Document & { orgId: string }) | undefined) ?? null,
      create: (draft: DocumentDraft) => put(`new${stored.size}`, draft.body, { title: draft.title ?? '' }),
      update: (id: string, { body }) => put(id, body),
      delete: (id: string) => stored.delete(id),
      keepVersion(id: string, _label: string, body?: string) {
        versions.push(body === undefined ? stored.get(id)?.body : JSON.parse(body))
        return null
      },
      updateBody: async (id: string, body: unknown, rev: number): Promise<DocumentSave> => {
        const current = stored.get(id)
        const answer: DocumentSave = !current
          ? { ok: false, reason: 'missing' }
          : current.bodyRev === rev
            ? { ok: true, doc: put(id, body) }
            : { ok: false, reason: 'stale', current }
        if (delay) await new Promise((done) => setTimeout(done, delay))
        return answer
      },
    },
  })
})
afterEach(async () => {
  store().close()
  await later(100)
  useNoticeStore.getState().clear()
  vi.useRealTimers()
})
const writes = () => core.argsOf('documents:updateBody').map(([, body]) => body)

test('typing with short pauses is one write, and writes never overtake each other', async () => {
  await store().open('a')
  for (const body of ['x', 'xy', 'xyz']) {
    store().saveBody(body)
    await later(150)
  }
  expect([writes(), store().saving]).toEqual([[], true])
  await later(300)
  expect([writes(), store().saving]).toEqual([['xyz'], false])
  delay = 50
  store().saveBody('a')
  await later(320)
  for (const body of ['ab', 'abc', 'abcd']) {
    store().saveBody(body)
    await later(100)
  }
  await later(700)
  expect(writes()).toEqual(['xyz', 'a', 'abcd'])
  delay = 2000
  store().saveBody('slow')
  await later(700)
  store().saveBody('slower')
  await later(5000)
  expect([writes(), bodies(), store().conflict]).toEqual([['xyz', 'a', 'abcd', 'slow', 'slower'], { Budget: 'slower' }, null])
})

test('a long body is made ready before it is written at a pause, and at once when the document is left', async () => {
  await store().open('a')
  const told: string[] = []
  const body = (text: string) => Object.assign(() => text, { whenReady: async () => told.push(text) })
  store().saveBody(body('long'))
  await later(700)
  expect([told, writes()]).toEqual([['long'], ['long']])
  store().saveBody(body('longer'))
  store().close()
  await later()
  expect([told, writes()]).toEqual([['long'], ['long', 'longer']])
})

test('the same text written elsewhere is no clash; another text is, and nothing is overwritten', async () => {
  await store().open('a')
  store().saveBody({ b: 1, a: [1] })
  put('a', { a: [1], b: 1 })
  await later(700)
  expect([store().conflict, store().saving]).toEqual([null, false])
  store().saveBody('mine')
  put('a', 'theirs')
  await later(700)
  expect([store().conflict?.theirs.body, bodies()]).toEqual(['theirs', { Budget: 'theirs' }])
  put('a', 'theirs again')
  await store().resolveConflict('mine')
  expect([store().conflict, bodies(), versions]).toEqual([null, { Budget: 'mine' }, ['theirs again']])
})

test.each([
  ['theirs', { Budget: 'theirs again' }, 'theirs again', 1],
  ['copy', { Budget: 'theirs again', 'Budget (my copy)': 'mine' }, 'mine', 0],
] as const)('a clash ends with "%s"', async (choice, left, shown, epochs) => {
  await store().open('a')
  const epoch = store().bodyEpoch
  store().saveBody('mine')
  put('a', 'theirs')
  await later(700)
  // A window that may be about to close keeps the user's text in any case.
  await flushPage()
  expect(bodies()).toEqual({ Budget: 'theirs', 'Budget (unsaved copy)': 'mine' })
  put('a', 'theirs again')
  await store().resolveConflict(choice)
  expect([bodies(), store().active?.body, store().bodyEpoch - epoch]).toEqual([left, shown, epochs])
  // What is given up here can be found in the history.
  expect(versions).toEqual(choice === 'theirs' ? ['mine'] : [])
})

test('closing writes at once; what clashes then becomes a document of its own, and the user is told', async () => {
  await store().open('a')
  let text = 'typed'
  store().saveBody(() => text, 'a')
  store().close()
  text = 'the editor is gone'
  await later()
  expect(bodies()).toEqual({ Budget: 'typed' })

  await store().open('a')
  store().saveBody('late')
  put('a', 'theirs')
  store().close()
  await later()
  expect(bodies()).toEqual({ Budget: 'theirs', 'Budget (unsaved copy)': 'late' })
  expect(useNoticeStore.getState().notice).toMatchObject({
    text: expect.stringContaining('changed elsewhere'),
    action: { label: 'Open it' },
  })
})

test('an editor that reports after another document was opened writes into its own', async () => {
  put('b', 'other', { title: 'Letter' })
  await store().open('a')
  store().saveBody('one', 'a')
  await store().open('b')
  store().saveBody('two', 'a')
  store().saveBody('letter', 'b')
  await later(700)
  expect(bodies()).toEqual({ Budget: 'two', Letter: 'letter' })
})

test('opening waits for the text that is still being written', async () => {
  await store().open('a')
  store().saveBody('typed')
  delay = 1000
  store().close()
  const opened = store().open('a')
  await later(1500)
  await opened
  expect(store().active?.body).toBe('typed')
  store().saveBody('typed on')
  await later(2000)
  expect([bodies(), store().conflict]).toEqual([{ Budget: 'typed on' }, null])
})

test('a document in the trash is not written in; its undo opens it again', async () => {
  const trashed = new Set<string>()
  core.answer({
    documents: {
      about: (id) => (trashed.has(id) ? null : (stored.get(id) as Document & { orgId: string })),
      delete: (id) => !!trashed.add(id),
      restore: (id) => trashed.delete(id),
    },
  })
  await store().open('a')
  await store().remove('a')
  await store().open('a')
  expect([store().active, store().missing]).toEqual([null, 'a'])
  await useUndoStore.getState().undo()
  expect([store().active?.body, store().missing]).toEqual(['first', null])
})

test('a write that fails keeps the text and is tried again, also after closing', async () => {
  await store().open('a')
  core.answer({ documents: { updateBody: () => Promise.reject(new Error('disk full')) } })
  store().saveBody('kept')
  await later(700)
  expect(store().saveError).toBe(true)
  store().close()
  await later(100)
  core.answer({ documents: { updateBody: (id: string, body: unknown) => ({ ok: true, doc: put(id, body) }) } })
  await later(6000)
  expect(bodies()).toEqual({ Budget: 'kept' })
})

test('a body that can never be stored is tried once and its reason told once; a smaller one is written', async () => {
  await store().open('a')
  const reason = 'The document could not be saved: it is larger than 64 MB.'
  core.answer({
    documents: {
      updateBody: (id: string, body: unknown) => {
        if (String(body).startsWith('large')) throw new Error(reason)
        return { ok: true, doc: put(id, body) }
      },
    },
  })
  store().saveBody('large')
  await later(11_000)
  await flushPage()
  expect([writes(), store().saveError, useNoticeStore.getState().notice?.text]).toEqual([['large'], true, reason])
  useNoticeStore.getState().clear()
  store().saveBody('larger')
  await later(700)
  expect(useNoticeStore.getState().notice).toBeNull()
  store().saveBody('small')
  await later(700)
  expect([bodies(), store().saveError]).toEqual([{ Budget: 'small' }, false])
})

test('what somebody else wrote shows at once while nothing is typed here', async () => {
  await store().open('a')
  const { bodyEpoch } = store()
  const news = put('a', 'theirs')
  core.tell('documents:changed', 'a', news.bodyRev)
  await later()
  expect([store().active?.body, store().bodyEpoch]).toEqual(['theirs', bodyEpoch + 1])
  store().saveBody('mine')
  await later(700)
  expect([bodies(), store().conflict]).toEqual([{ Budget: 'mine' }, null])
})

test('two people who changed different parts are not asked: both parts are kept, also what is typed meanwhile', async () => {
  const elements = (a: string, b: string) => ({
    elements: [
      { id: 'a', text: a },
      { id: 'b', text: b },
    ],
  })
  put('a', elements('', ''))
  await store().open('a')
  const { bodyEpoch } = store()
  store().saveBody(elements('mine', ''))
  put('a', elements('', 'theirs'))
  await later(700)
  expect([bodies(), store().conflict]).toEqual([{ Budget: elements('mine', 'theirs') }, null])
  expect([store().active?.body, store().bodyEpoch]).toEqual([elements('mine', 'theirs'), bodyEpoch + 1])
  // Both go on behind the same words.
  store().saveBody(elements('mine', 'theirs and cakes'))
  put('a', elements('mine', 'theirs and dogs'))
  await later(700)
  const joined = 'theirs and dogs and cakes'
  expect([bodies(), store().conflict]).toEqual([{ Budget: elements('mine', joined) }, null])
  // Both change the same word.
  store().saveBody(elements('mine', 'mine'))
  put('a', elements('mine', 'ours'))
  await later(700)
  expect(store().conflict?.theirs.body).toEqual(elements('mine', 'ours'))
  await store().resolveConflict('theirs')
})

test('the name that a document is given from its first words is also that of its tab', async () => {
  put('a', 'first', { title: 'Untitled document' })
  const list = () => [...stored.values()]
  core.answer({
    documents: { list, updateBody: async (id: string, body: unknown) => ({ ok: true, doc: put(id, body, { title: 'Bread' }) }) },
  })
  await store().refresh()
  await store().open('a')
  store().saveBody('Bread')
  await later(700)
  expect([store().active?.title, store().list[0]?.title]).toEqual(['Bread', 'Bread'])
})
