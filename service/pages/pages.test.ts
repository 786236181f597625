import { createHash, randomBytes } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ask, fromSomewhere, startServices, type TestPerson, type TestServices } from '../test/services.ts'
import { documentHtml } from './documents.ts'
import { cleanMarkup, richTextHtml } from './markup.ts'

let running: TestServices
let url = ''
let ada: TestPerson
beforeAll(async () => {
  running = await startServices()
  url = running.first.url
  ada = await running.signUp({ firstName: 'Ada', lastName: 'Lind' })
})
afterAll(() => running.stop())
const browser = { accept: 'text/html,*/*' }

test.each([
  ['<p onclick="steal()">a<script>steal()</script><b>b</b></p>', '<p>a<b>b</b></p>'],
  [
    '<a href="javascript:steal()">a</a><a href=" https://x.example ">b</a>',
    'a<a href="https://x.example" rel="noopener nofollow" target="_blank">b</a>',
  ],
  ['<img src="https://tracker.example/a.png" alt="<b>"><img src="data:image/svg+xml;base64,PHN2Zz4=">', '&lt;b&gt;'],
  ['<td colspan="2" style="position:fixed">a</td><svg><style>*{}</style></svg><unknown>b</unknown>', '<td colspan="2">a</td>b'],
  ['<noscript><p title="</noscript><img src=x onerror=steal()>">', ''],
])('markup from a desk: %s', (given, clean) => {
  expect(cleanMarkup(given)).toBe(clean)
})

test('a document cannot name a link or a mark that runs', () => {
  const link = (href: string) => ({ type: 'text', text: '<a>', marks: [{ type: 'link', attrs: { href } }, { type: 'constructor' }] })
  expect(richTextHtml({ type: 'doc', content: [{ type: 'script', content: [link('javascript:steal()')] }] })).toBe('&lt;a&gt;')
})

test('a link whose formulas never end holds up nobody for long', async () => {
  const token = 'a-link-without-an-end'
  const formula = '=REGEXMATCH(REPT("a",30000),"(a|aa){1,16}b")'
  const body = { version: 2, sheets: [{ id: 's', name: 'S', columns: ['A'], rows: [[formula]] }] }
  await ask(url, 'POST /share', '', {
    token,
    kind: 'doc',
    scope: 'view',
    snapshot: { document: { docType: 'sheet', title: 'Trap', body } },
  })
  let othersAnswered = 0
  for (let time = 0; time < 2; time++) {
    let isOpen = false
    const opening = ask(url, `GET /share/${token}`, '', undefined, browser).finally(() => {
      isOpen = true
    })
    while (!isOpen) {
      await ask(url, 'GET /health')
      await new Promise((done) => setTimeout(done, 50))
      if (!isOpen) othersAnswered++
    }
    const page = await opening
    expect([page.status, page.text.includes('takes too long')]).toEqual([503, true])
  }
  expect(othersAnswered).toBeGreaterThan(2)
})

test('a browser gets the page where the application gets the record', async () => {
  const token = 'a-link-for-a-browser'
  const widgets = [
    { id: '1', kind: 'note', title: '<i>Note</i>', content: '**Doors** at 11', x: -50, y: 10, width: 300, height: 200 },
    { id: '2', kind: 'sticky', title: '', content: 'Team chat — not available publicly', x: 300, y: 10, width: 300, height: 200 },
    {
      id: '3',
      kind: 'table',
      title: 'Costs',
      content: 't',
      x: 0,
      y: 300,
      width: 300,
      height: 200,
      tableSnapshot: { columns: [{ id: 'a', label: 'Sum' }], rows: [{ cells: { a: 5 } }] },
    },
    {
      id: 'hall',
      kind: 'file',
      title: 'Hall.jpg',
      content: 'ffffffff',
      x: 300,
      y: 300,
      picture: `data:image/jpeg;base64,${btoa('a picture')}`,
    },
    { id: 'week', kind: 'calendar', title: 'Week', x: 600, y: 10, width: 420, height: 380 },
    'damaged',
  ]
  await ask(url, 'POST /share', ada.token, { token, kind: 'task', scope: 'view', snapshot: { task: { title: 'Opening', widgets } } })
  expect((await ask(url, `GET /share/${token}`)).json.record).toMatchObject({ kind: 'task' })
  const page = await ask(url, `GET /share/${token}`, '', undefined, browser)
  expect(page.headers.get('content-security-policy')).toContain("script-src 'none'")
  for (const part of [
    'Opening',
    'From Ada Lind',
    '&lt;i&gt;Note',
    '<strong>Doors</strong>',
    '“Team chat” is private and stayed with Ada.',
    '>5</td>',
    '“Week” is not shown on this page.',
    `ombrix://share?token=${token}`,
  ])
    expect(page.text).toContain(part)
  // By itself, so that a slow line has the words first.
  expect((await ask(url, `GET ${/<img[^>]* src="([^"]+)"/.exec(page.text)?.[1]}`)).text).toBe('a picture')
  expect(await ask(url, 'GET /share/no-such-link-at-all', '', undefined, browser)).toMatchObject({
    status: 404,
    text: expect.stringContaining('This link has ended'),
  })
})

test('a usable desk is shown with its pictures, and its button brings a copy', async () => {
  const bundle = {
    desk: { id: 'd', title: 'Kiln' },
    tables: {
      nodes: [{ id: 'd', title: 'Kiln' }],
      widgets: [
        { id: 'w', task_id: 'd', kind: 'image', title: '', content: 'aaaaaaaa', x: 0, y: 0, width: 9, height: 9 },
        { id: 'g', task_id: 'd', kind: 'gallery', title: '', content: '{"fileIds":["aaaaaaaa"]}', x: 0, y: 9, width: 9, height: 9 },
      ],
      zv_files: [{ id: 'aaaaaaaa', display_name: 'a.png', mime_type: 'image/png' }],
    },
    files: [{ id: 'aaaaaaaa', mimeType: 'image/png', data: Buffer.from('a picture').toString('base64') }],
  }
  const { share } = (await ask(url, 'POST /shares/ephemeral', ada.token, { rootId: 'd', title: 'Kiln', bundle: JSON.stringify(bundle) }))
    .json as unknown as { share: { token: string } }
  const page = await ask(url, `GET /use/${share.token}`)
  const pictures = Array.from(page.text.matchAll(/<img class="full" src="([^"]+)"/g), ([, address]) => address)
  expect(pictures).toHaveLength(2)
  expect((await ask(url, `GET ${pictures[1]}`)).text).toBe('a picture')
  const handoff = /ombrix:\/\/desk\?handoff=([\w-]{16,128})"/.exec(page.text)?.[1]
  expect((await ask(url, `GET /shares/handoff/${handoff}`, ada.token)).json.title).toBe('Kiln')
  expect((await ask(url, 'GET /shares/ephemeral', ada.token)).json.shares).toMatchObject([{ opens: 1 }])
})

test('a live page runs one script, and captured widgets none', async () => {
  const { token } = (await ask(url, 'POST /shares/desks', ada.token, { deskId: 'd' })).json
  await ask(url, `PUT /shares/desks/${token}/assets/c?mime=text/plain`, ada.token, Buffer.from('<b>captured</b>'))
  const widgets = [
    { kind: 'calendar', title: 'Week', rect: { x: 0, y: 0, width: 9, height: 9 }, render: { type: 'capture', assetId: 'c' } },
  ]
  await ask(url, `PUT /shares/desks/${token}/projection`, ada.token, { title: 'Live', widgets }, { 'if-match': '"0"' })
  await ask(url, `PUT /shares/desks/${token}/bundle`, ada.token, { bundle: '{"format":"ombrix.desk"}' })
  const page = await ask(url, `GET /live/${token}`)
  const handoff = /handoff=([\w-]{16,128})"/.exec(page.text)?.[1]
  expect((await ask(url, `GET /shares/handoff/${handoff}`, ada.token)).json).toMatchObject({
    title: 'Live',
    bundle: '{"format":"ombrix.desk"}',
  })
  const script = /<script>(.*)<\/script>/s.exec(page.text)?.[1] ?? ''
  expect(page.headers.get('content-security-policy')).toContain(
    `script-src 'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  )
  const capture = await ask(url, `GET ${/<iframe[^>]* src="([^"]+)"/.exec(page.text)?.[1]}`)
  expect([capture.text, capture.headers.get('content-security-policy')]).toEqual([
    '<b>captured</b>',
    expect.stringContaining("default-src 'none'"),
  ])
  expect((await ask(url, `GET /live/${token}/revision`)).json.revision).toBe(1)
})

test('signing in with the browser gives a code that only the application can use', async () => {
  const verifier = randomBytes(64).toString('base64url')
  const given = { state: randomBytes(16).toString('base64url'), challenge: createHash('sha256').update(verifier).digest('base64url') }
  expect((await ask(url, `GET /sign-in?${new URLSearchParams(given)}`)).text).toContain(given.state)
  const send = (password: string) =>
    fetch(`${url}/sign-in`, {
      method: 'POST',
      headers: fromSomewhere(),
      body: new URLSearchParams({ ...given, email: ada.email, password }),
    }).then((answer) => answer.text())
  expect(await send('guess')).toContain('Invalid email or password.')
  const codeOf = async () => /ombrix:\/\/auth\?code=([\w-]+)&amp;state=/.exec(await send('correct horse'))?.[1]
  const redeem = (code: string | undefined, codeVerifier: string) => ask(url, 'POST /auth/desktop', '', { code, codeVerifier })
  expect((await redeem(await codeOf(), 'another')).status).toBe(400)
  const code = await codeOf()
  const { json } = await redeem(code, verifier)
  expect(json).toMatchObject({ email: ada.email, handle: ada.handle })
  expect((await ask(url, 'GET /accounts/me', json.sessionToken)).json.account.id).toBe(ada.id)
  expect((await redeem(code, verifier)).status).toBe(400)
})

test('a usable desk opens as its giver wants it, with pictures of its websites', async () => {
  const widget = (id: string, fields: object) => ({
    id,
    task_id: 'd',
    title: id,
    x: 0,
    y: 0,
    width: 300,
    height: 200,
    content: '',
    ...fields,
  })
  const picture = { id: 'sitepic-shot', mimeType: 'image/jpeg', data: Buffer.from('jpeg').toString('base64') }
  const bundle = {
    desk: { id: 'd', title: 'Opening' },
    tables: {
      nodes: [
        { id: 'd', kind: 'task', title: 'Opening' },
        { id: 't', kind: 'work_item', parent_id: 'd', title: 'Call the electrician', status: 'done' },
      ],
      widgets: [
        widget('shot', { kind: 'webview', content: 'https://clay.example/' }),
        widget('frame', { kind: 'webview', content: 'https://live.example/' }),
        widget('evil', { kind: 'webview', content: 'https://x.example/' }),
        widget('tasks', { kind: 'task-list' }),
        widget('router', { kind: 'webview' }),
        widget('printer', { kind: 'webview' }),
      ],
    },
    presentation: {
      view: 'columns',
      sites: {
        shot: { url: 'https://clay.example/', show: 'picture', picture },
        frame: { url: 'https://live.example/', show: 'live' },
        evil: { url: 'javascript:steal()', show: 'live' },
        router: { url: 'https://192.168.0.1/', show: 'live' },
        printer: { url: 'https://printer.local/', show: 'live' },
      },
    },
  }
  const send = { rootId: 'd', title: 'Opening', bundle: JSON.stringify(bundle) }
  const { json } = await ask(url, 'POST /shares/ephemeral', ada.token, send)
  const { token } = json.share as { token: string }
  const page = await ask(url, `GET /use/${token}`, '', undefined, browser)
  for (const part of ['class="desk columns"', 'src="/use/', 'sitepic-shot', 'src="https://live.example/"', '?view=workcentre', 'task done'])
    expect(page.text).toContain(part)
  expect(page.text).not.toMatch(/javascript:|src="https:\/\/(?:192|printer)/)
  expect((await ask(url, `GET /use/${token}/files/sitepic-shot`)).text).toBe('jpeg')
  expect((await ask(url, `GET /use/${token}?view=canvas`, '', undefined, browser)).text).toContain('class="desk"')
})

test('a diagram shows all its pages', () => {
  const node = (label: string) => [{ id: label, label, x: 0, y: 0 }]
  const body = {
    nodes: node('Clay'),
    edges: [],
    pageName: 'Morning',
    pages: [{ id: 'p', name: 'Evening', nodes: node('Kiln'), edges: [] }],
  }
  const words = documentHtml('map', body).replace(/<[^>]*>/g, ' ')
  expect(words).toMatch(/Morning.*Clay.*Evening.*Kiln/s)
})

test('columns are those of the desk’s own board', async () => {
  const widget = (id: string) => ({ id, task_id: 'd', kind: 'note', title: id, content: id, x: 0, y: 0, width: 300, height: 200 })
  const board = {
    groupBy: 'freeform',
    columns: [
      { id: 'a', title: 'Before' },
      { id: 'b', title: 'On the day' },
    ],
    assign: { cake: 'b' },
  }
  const layouts = [
    ['desktop', { cols: 12, tiles: [] }],
    ['board', board],
  ].map(([device_class, workcentre]) => ({ user_id: 'ada', desk_id: 'd', device_class, layout_json: JSON.stringify({ workcentre }) }))
  const bundle = {
    desk: { id: 'd', title: 'Feast' },
    tables: { nodes: [{ id: 'd', kind: 'task', title: 'Feast' }], widgets: [widget('cake'), widget('hall')], desk_layouts: layouts },
    presentation: { view: 'columns', layoutUserId: 'ada' },
  }
  const { json } = await ask(url, 'POST /shares/ephemeral', ada.token, { rootId: 'd', title: 'Feast', bundle: JSON.stringify(bundle) })
  const { text } = await ask(url, `GET /use/${(json.share as { token: string }).token}`, '', undefined, browser)
  const words = text.slice(text.indexOf('class="board"')).replace(/<[^>]*>/g, ' ')
  expect(words).toMatch(/Before\s+hall\s+hall\s+On the day\s+cake\s+cake/)
})

test('charts and figures are drawn, from the rows of a bundle and from what a link worked out', async () => {
  const chart = { type: 'bar', tableId: 't', xColumnId: 'who', series: [{ columnId: 'sum', agg: 'sum' }] }
  const card = { binding: { source: { kind: 'table', tableId: 't' }, agg: 'max', columnId: 'sum' }, series: [] }
  const place = { x: 0, y: 0, width: 300, height: 200 }
  const columns = [
    { id: 'who', type: 'single-select', label: 'Who', config: { options: [{ id: 'a', label: 'Ann <b>' }] } },
    { id: 'sum', type: 'number', label: 'Sum', config: {} },
    { id: 'part', type: 'relation', label: 'Part', config: { tableId: 'parts' } },
  ]
  const parts = [{ id: 'name', type: 'text-short', label: 'Name', config: {} }]
  const bundle = {
    desk: { id: 'd', title: 'Costs' },
    tables: {
      nodes: [{ id: 'd', title: 'Costs' }],
      widgets: [
        { id: 'c', task_id: 'd', kind: 'chart', title: 'Per person', content: JSON.stringify(chart), ...place },
        { id: 's', task_id: 'd', kind: 'stat-card', title: 'Most', content: JSON.stringify(card), ...place },
        { id: 'w', task_id: 'd', kind: 'table', title: 'All', content: 't', ...place },
      ],
      zv_tables: [
        { id: 't', schema_json: JSON.stringify({ columns }) },
        { id: 'parts', schema_json: JSON.stringify({ columns: parts }) },
      ],
      zv_rows: [
        ...[4, 38].map((sum, at) => ({
          id: `r${at}`,
          table_id: 't',
          cells_json: JSON.stringify({ who: 'a', sum, part: ['row-of-cord'] }),
        })),
        { id: 'row-of-cord', table_id: 'parts', cells_json: JSON.stringify({ name: 'Cord' }) },
      ],
    },
  }
  const { json } = await ask(url, 'POST /shares/ephemeral', ada.token, { rootId: 'd', title: 'Costs', bundle: JSON.stringify(bundle) })
  const page = (await ask(url, `GET /use/${(json.share as { token: string }).token}`)).text
  expect(page).toContain('aria-label="Ann &lt;b&gt;: 42"')
  expect(page).toContain('<strong>38</strong>')
  expect([page.includes('Cord'), page.includes('row-of-cord')]).toEqual([true, false])
  const figures = {
    chart: { type: 'line', data: { categories: ['Mon', { evil: 1 }], series: [{ name: '"><script>', values: [3, 'x'] }, null] } },
  }
  const token = 'a-link-with-a-chart'
  const widget = { id: 'c', kind: 'chart', title: 'Week', content: JSON.stringify(chart), ...place, figures }
  await ask(url, 'POST /share', ada.token, { token, kind: 'widget', scope: 'view', snapshot: { widget } })
  const shared = (await ask(url, `GET /share/${token}`, '', undefined, browser)).text
  expect(shared).toContain('aria-label="Mon: 3; : 0"')
  expect(shared).not.toContain('<script>')
})
