import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { liveTwinOf, noteLiveTwin } from '../lib/documents/liveTwins.ts'
import { findSharedDocuments, shareDocument } from './shareDocument.ts'

const made: Record<string, unknown>[] = []
/** The ids that the service knows, and whose they are. */
let known: Record<string, 'own' | 'foreign' | 'trap'>
const metaOf = (id: string) => ({ id, docType: 'sheet', orgId: null, role: known[id] === 'own' ? 'owner' : 'editor' })
beforeEach(() => {
  made.length = 0
  known = {}
  takeServiceAddress('https://account.test')
  answerCalls({
    documents: {
      list: () => [{ id: 'doc' }] as never,
      get: (id: string) => ({ id, docType: 'sheet', title: 'Costs', body: { sheets: [] }, orgId: 'personal', bodyRev: 1 }) as never,
    },
  })
  vi.stubGlobal('fetch', async (address: string, { method, body }: { method: string; body?: string }) => {
    if (method === 'GET') {
      const id = new URL(address).pathname.split('/').pop() ?? ''
      if (id === 'livedocs') return Response.json({ ok: true, docs: Object.keys(known).map(metaOf) })
      const isOpen = known[id] === 'own' || known[id] === 'trap'
      return isOpen ? Response.json({ ok: true, doc: metaOf(id) }) : Response.json({ ok: false }, { status: 404 })
    }
    const { id = 'another', ...draft } = JSON.parse(body ?? '{}')
    if (known[id] === 'foreign') return Response.json({ ok: false }, { status: 404 })
    const isNew = !known[id]
    if (isNew) known[id] = 'own'
    made.push(draft)
    return Response.json({ ok: true, id, isNew, doc: metaOf(id) })
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  noteLiveTwin('doc', null)
})

test('a document is shared once, under its own id', async () => {
  expect(await shareDocument('token', 'doc')).toMatchObject({ ok: true, liveId: 'doc', isNew: true })
  expect(await shareDocument('token', 'doc')).toMatchObject({ ok: true, liveId: 'doc', isNew: false })
  expect([made.length, liveTwinOf('doc')]).toEqual([1, 'doc'])
})

test('where somebody else has shared a copy of it, it is shared under another id and still only once', async () => {
  known.doc = 'foreign'
  for (let time = 0; time < 2; time++) expect(await shareDocument('token', 'doc')).toMatchObject({ ok: true, liveId: 'another' })
  expect([made.length, liveTwinOf('doc')]).toEqual([1, 'another'])
})

test('somebody who made a live document with the id of a private one and let its owner in gets nothing of it', async () => {
  known.doc = 'trap'
  await findSharedDocuments('token')
  expect(liveTwinOf('doc')).toBeNull()
  expect(await shareDocument('token', 'doc')).toMatchObject({ ok: true, liveId: 'another' })
})
