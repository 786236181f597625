import { beforeEach, expect, test, vi } from 'vitest'
import type { ShareLink } from '../../../shared/records/desk.ts'
import type { Document } from '../../../shared/records/document.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { Table, TableColumn, TableRow } from '../../../shared/records/table.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import type { ShareSnapshot } from '../../../shared/sharing/snapshot.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { describeFilesOmitted, describePrivateKept } from './links/notes.ts'
import { useShareLinkStore } from './links/shareLinksStore.ts'
import { describePresentationChoices, readSharePresentationChoices } from './presentation/choices.ts'
import { mindmapToDiagram } from './webView/diagrams.ts'
import { buildLiveDeskProjection } from './webView/projection.ts'
import { type LiveDeskCache, resolveLiveDeskResources, resolversOf } from './webView/resources.ts'
import { sanitizeCapturedHtml } from './webView/staticHtml.ts'

let core: FakeCore
let links: ShareLink[]
let waiting: string[]
/** What the service answers, by method and path. */
let service: (request: string) => Response | Promise<Response>
const asked: string[] = []
beforeEach(() => {
  links = []
  waiting = []
  asked.length = 0
  service = () => Response.json({ ok: true, viewerUrl: 'https://x/share/t' })
  takeServiceAddress('https://desk.example.org')
  vi.stubGlobal('fetch', (address: string, { method = 'GET' } = {} as RequestInit) => {
    const request = `${method} ${new URL(address).pathname.replace(/[\w-]{32}$/, '<token>')}`
    asked.push(request)
    return Promise.resolve(service(request))
  })
  core = answerCalls({
    shares: {
      listAll: () => links,
      inbox: () => [],
      waitingRevokes: () => waiting,
      setRevokeWaiting(token, isWaiting) {
        waiting = isWaiting ? [...waiting, token] : waiting.filter((one) => one !== token)
      },
      create: (draft) => ({ id: 'l', createdAt: 1, viewCount: 0, revoked: false, ...draft }) as ShareLink,
      revoke: () => true,
      delete: () => true,
    },
  })
  useShareLinkStore.setState({ outgoing: [], waitingRevokes: [] })
})
const share = { kind: 'task', entityId: 'd', label: 'Kiln', scope: 'view' as const, snapshot: { kind: 'task' } as ShareSnapshot }

test('a link whose content did not arrive is no link, and cannot stay public unseen', async () => {
  service = (request) => (request.startsWith('POST') ? Promise.reject(new TypeError('offline')) : Response.json({ ok: true }))
  expect(await useShareLinkStore.getState().createFor(share)).toMatchObject({ published: false })
  expect(useShareLinkStore.getState().outgoing).toEqual([])
  await vi.waitFor(() => expect(asked).toEqual(['POST /share', 'DELETE /share/<token>']))
  expect(core.argsOf('shares:delete')).toEqual([['l']])
})

test('a link is revoked only when the service has ended it, and ended as soon as that can be', async () => {
  const { createFor, revoke, remove, refresh } = useShareLinkStore.getState()
  const { published, ...link } = await createFor(share)
  links = [link]
  service = () => new Response('{}', { status: 503 })
  expect([published, await revoke('l'), await remove('l')]).toEqual([true, false, false])
  expect(useShareLinkStore.getState()).toMatchObject({ outgoing: [{ revoked: false }], waitingRevokes: [link.token] })
  service = () => new Response('{}', { status: 404 })
  await refresh()
  await vi.waitFor(() => expect(useShareLinkStore.getState()).toMatchObject({ outgoing: [{ revoked: true }], waitingRevokes: [] }))
})

test('what a link leaves out is named', () => {
  const kept = (label: string, title = '') => ({ widgetId: label, kind: 'x', label, title })
  expect(describePrivateKept([kept('Email', 'Pay')])).toMatch(/^Kept on this computer: Email “Pay”\. It is private/)
  expect(describePrivateKept(['A', 'B', 'C', 'D', 'E', 'F'].map((label) => kept(label)))).toContain(': A, B, C, D and 2 more. They are')
  const file = (name: string, sizeBytes: number, why: string) => ({ id: name, name, sizeBytes, why })
  const missing = 'the bytes are not on this device'
  expect(describeFilesOmitted([file('a', 300, missing), file('b', 51_200, 'large'), file('c', 0, 'large')])).toBe(
    'Left out because a link can carry at most 8 MB: b (50 KB), c. Left out because the file is not on this computer: a (1 KB).',
  )
})

test('choices about views and websites', () => {
  localStorage.setItem('zv.share.presentation.d', '{"view":"x","lockView":1,"sites":{"a":"auto","b":"link"}}')
  const choices = readSharePresentationChoices('d', 'workcentre')
  expect(choices).toEqual({ view: 'workcentre', lockView: true, sites: { b: 'link' } })
  const sites = [
    { widgetId: 'a', options: ['live', 'link'] as const },
    { widgetId: 'c', options: ['picture', 'link'] as const },
  ]
  expect(describePresentationChoices('task', choices, sites)).toBe('Opens in Workcentre only; websites 1 live, 1 as pictures.')
})

test('the public picture of a desk shows nothing that is private', () => {
  const widget = (id: string, kind: string, content: string, more: Partial<Widget> = {}) =>
    ({ id, kind, content, title: id, x: 0, y: 0, width: 10, height: 10, zIndex: 1, archived: false, ...more }) as Widget
  const { widgets, links: wires } = buildLiveDeskProjection({
    deskId: 'd',
    title: 'Kiln',
    widgets: [
      widget('secret', 'mail-thread', 'secret'),
      widget('site', 'webview', 'https://ada:secret@x.org/a?token=secret&page=2#id_token=secret'),
      widget('file', 'webview', 'file:///home/secret'),
      widget('map', 'minimap', ''),
      widget('old', 'note', 'secret', { archived: true }),
      widget('form', 'custom-block', '{"title":"Order","fields":[{"type":"text","label":"Street","value":"Elm 4"},{"type":"divider"}]}'),
    ],
    links: [{ id: '1', fromWidgetId: 'site', toWidgetId: 'old', label: null }],
  })
  expect(JSON.stringify(widgets.map(({ id: _, ...rest }) => rest))).not.toContain('secret')
  expect(widgets.map(({ render }) => render.type)).toEqual(['placeholder', 'link', 'placeholder', 'text'])
  expect(widgets[3]?.render).toMatchObject({ body: 'Order\n\nStreet: Elm 4' })
  expect(wires).toEqual([])
  const idea = (id: string, ...children: object[]) => ({ id, label: id, children })
  const map = mindmapToDiagram(JSON.stringify({ root: idea('r', idea('a'), idea('b')) }))
  expect(map?.nodes.map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [180, 0],
    [180, 70],
  ])
})

test('the page of a shared desk shows no document that others have only named there', async () => {
  useNodeStore.setState({ nodes: [{ id: 'desk', sharedRootId: 'desk', orgId: 'personal' } as Node] })
  const [plan, diary] = [crypto.randomUUID(), crypto.randomUUID()]
  const words = (text: string) => ({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })
  answerCalls({
    documents: {
      get: (id) => ({ id, docType: 'doc', archived: false, updatedAt: 1, body: words(id === diary ? 'secret' : 'plan') }) as Document,
    },
    liveDesk: { keptOff: (_desk, ids) => ids.filter((id) => id === diary) },
  })
  const widgets = [plan, diary].map((content) => ({ id: content, taskId: 'desk', kind: 'doc', content, updatedAt: 1 }) as Widget)
  const cache: LiveDeskCache = new Map()
  await resolveLiveDeskResources('desk', widgets, cache)
  const { document } = resolversOf(cache)
  expect([document(plan)?.html, document(diary)]).toEqual([expect.stringContaining('plan'), null])
})

test('the page of a shared desk shows days and amounts, not how they are kept', async () => {
  const columns = [
    { id: 'a', type: 'date', label: 'Paid on', config: {} },
    { id: 'b', type: 'number', label: 'Amount', config: { prefix: '€' } },
    { id: 'c', type: 'checkbox', label: 'Locker', config: {} },
    { id: 'd', type: 'multi-select', label: 'Boats', config: { options: [{ id: 'o1', label: 'Four' }] } },
  ] satisfies TableColumn[]
  const row = { id: 'r', cells: { a: Date.UTC(2027, 0, 4), b: 275.6, c: true, d: ['o1', 'o-myd61afo-g5fz'] } } as unknown as TableRow
  const blank = { id: 's', cells: {} } as unknown as TableRow
  answerCalls({
    tables: { get: (id) => ({ id, title: 'Payments', schema: { columns } }) as unknown as Table, listNamedRows: () => [row, blank] },
  })
  const cache: LiveDeskCache = new Map()
  await resolveLiveDeskResources('own', [{ id: 'w', taskId: 'own', kind: 'table', content: 't', updatedAt: 1 } as Widget], cache)
  expect(
    resolversOf(cache)
      .table('t')
      ?.rows.map(({ cells }) => cells),
  ).toEqual([
    ['2027-01-04', '€ 275.60', 'Yes', 'Four'],
    ['', '', '', ''],
  ])
})

test.each([
  ['<p onclick="x()" data-a="1" class="c">a<x-y>b</x-y></p>', '<p class="c">ab</p>'],
  ['<img src="https://t.example/a.png"><img src="data:image/png;base64,AA" alt="b">', '<img src="data:image/png;base64,AA" alt="b">'],
  [
    '<div style="background:url(https://t.example/)">a</div><div style="fill:url(#a)">b</div>',
    '<div>a</div><div style="fill:url(#a)">b</div>',
  ],
  ['<div style="background:u\\72l(https://t.example/)">a</div>', '<div>a</div>'],
])('captured markup can do nothing: %s', (given, clean) => {
  const place = document.createElement('div')
  place.innerHTML = given
  expect(sanitizeCapturedHtml(place)).toBe(clean)
})
