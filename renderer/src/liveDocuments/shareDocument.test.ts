import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { liveTwinOf, noteLiveTwin } from '../lib/documents/liveTwins.ts'
import { shareDocument } from './shareDocument.ts'

const made: Record<string, unknown>[] = []
/** The ids that the service knows, and whose they are. */
let known: Record<string, 'own' | 'foreign'>
beforeEach(() => {
  made.length = 0
  known = {}
  takeServiceAddress('https://account.test')
  answerCalls({
    documents: {
      get: (id: string) => ({ id, docType: 'sheet', title: 'Costs', body: { sheets: [] }, orgId: 'personal', bodyRev: 1 }) as never,
    },
  })
  vi.stubGlobal('fetch', async (address: string, { method, body }: { method: string; body?: string }) => {
    if (method === 'GET') {
      const id = new URL(address).pathname.split('/').pop() ?? ''
      return known[id] === 'own' ? Response.json({ ok: true, doc: { id } }) : Response.json({ ok: false }, { status: 404 })
    }
    const { id = 'another', ...draft } = JSON.parse(body ?? '{}')
    if (known[id] === 'foreign') return Response.json({ ok: false }, { status: 404 })
    const isNew = !known[id]
    known[id] = 'own'
    made.push(draft)
    return Response.json({ ok: true, id, isNew })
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
