import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { htmlToText } from './html.ts'
import { fetchPageText, isFetchFailure, searchEngine, searchWeb } from './index.ts'
import { domainMatchesQuery, parseResults, rankWebResults } from './results.ts'

test.each([
  ['<title>A &amp; B</title><p>One<br>two</p>', 'Page title: A & B\n\nA & B One two'],
  ['a < b <b>c</b>&nbsp;&#228;&#x1F600;', 'a < b c ä😀'],
  ['<p>&amp;lt;b&amp;gt;</p>', '&lt;b&gt;'],
  ['One<SCRIPT>if (a < b) "</p>"</SCRIPT >two<!-- <p>no -->three', 'One two three'],
  ['One<style>p { color: red', 'One'],
  ['One <a href="x', 'One'],
  ['Caf&eacute;: It&rsquo;s &hellip;', 'Café: It’s …'],
  [
    `<nav>Menu<nav>more</nav></nav><article>${'word '.repeat(50)}</article><aside>Ads</aside><footer>never closed`,
    `${'word '.repeat(50)}never closed`,
  ],
  ['<nav>Only this</nav>', 'Only this'],
])('%s reads as %s', (html, text) => {
  expect(htmlToText(html)).toBe(text)
})
test.each(['<', '<a ', '<script ', '<b>', '&#', '<!--', '</'])('a page of nothing but "%s" is read to its end', (part) => {
  // One look ahead for each sign would take minutes.
  expect(htmlToText(part.repeat(2_000_000 / part.length)).length).toBeGreaterThanOrEqual(0)
})

const link = (href: string, title: string, snippet: string) =>
  `<h2><a rel="nofollow" class="result__a" href="${href}">${title}</a></h2><a class="result__snippet" href="x">${snippet}</a>`
const PAGE = [
  link('//duckduckgo.com/l/?uddg=https%3A%2F%2Fwww.yelp.com%2Fkilns&amp;rut=1', 'Kilns <b>near</b> you', 'Reviews'),
  link('https://duckduckgo.com/y.js', 'Buy now', 'Advertisement'),
  link('https://example.org/a', 'About kilns', 'All of it'),
  link('javascript:alert(1)', 'Bad', ''),
  link('https://www.harbourkilns.no/', 'Harbour Kilns', 'The <b>maker</b>'),
].join('')

test('results are read with their own snippets, the site in question first', () => {
  const results = parseResults(PAGE)
  expect(results.map(({ domain, title, snippet }) => [domain, title, snippet])).toEqual([
    ['yelp.com', 'Kilns near you', 'Reviews'],
    ['example.org', 'About kilns', 'All of it'],
    ['harbourkilns.no', 'Harbour Kilns', 'The maker'],
  ])
  expect(rankWebResults('harbour kilns opening hours', results).map(({ domain }) => domain)).toEqual([
    'harbourkilns.no',
    'example.org',
    'yelp.com',
  ])
  expect(['joe.no', 'acmeplumbers.com', 'other.org'].map((domain) => domainMatchesQuery(domain, 'the best plumbers near me'))).toEqual([
    false,
    true,
    false,
  ])
})

let server: Server
let site = ''
const mayReach = () => true
beforeAll(async () => {
  server = createServer((request, response) => {
    const [path] = (request.url ?? '').split('?')
    if (path === '/slow') return
    if (path === '/away') return response.writeHead(302, { location: '/latin' }).end()
    if (path === '/gone') return response.writeHead(404).end()
    if (path === '/html/') return response.writeHead(200, { 'content-type': 'text/html' }).end(PAGE)
    if (path === '/endless') {
      response.writeHead(200, { 'content-type': 'text/plain' })
      const more = () => response.writable && response.write('word '.repeat(4000), () => setImmediate(more))
      return more()
    }
    const types: Record<string, string> = {
      '/latin': 'text/html; charset=iso-8859-1',
      '/json': 'application/json',
      '/pdf': 'application/pdf',
    }
    const body = path === '/json' ? '{"a": "<b>"}' : Buffer.from('<p>Müller', 'latin1')
    response.writeHead(200, { 'content-type': types[path ?? ''] ?? '' }).end(body)
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

test.each([
  ['/away', 'Müller'],
  ['/json', '{"a": "<b>"}'],
  ['/pdf', '(SITE/pdf is application/pdf)'],
  ['/none', '(SITE/none is a non-text resource)'],
  ['/gone', '(could not load SITE/gone: HTTP 404)'],
  ['/slow', '(could not load SITE/slow: timed out)'],
])('%s gives %s', async (path, text) => {
  const read = await fetchPageText(site + path, 100, 1500, { mayReach })
  expect(read.replace(site, 'SITE')).toBe(text)
  expect(isFetchFailure(read)).toBe(text.startsWith('('))
})
test('an endless page is read as far as it is needed, and nothing of this computer is read for anybody else', async () => {
  expect(await fetchPageText(`${site}/endless`, 100, 20_000, { mayReach })).toHaveLength(100)
  expect(await fetchPageText(`${site}/json`)).toContain('belongs to this computer')
  expect(await fetchPageText(' ')).toBe('(no URL)')
})
test('the engine is asked when there is something to ask', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const real = searchEngine.address
  searchEngine.address = `${site}/html/`
  expect(await searchWeb('harbour kilns no', 2, { mayReach })).toMatchObject([{ domain: 'harbourkilns.no' }, { domain: 'example.org' }])
  expect(await searchWeb('harbour kilns ', 2, { mayReach })).toEqual([])
  searchEngine.address = `${site}/gone`
  expect(await searchWeb('harbour kilns no', 2, { mayReach })).toEqual([])
  searchEngine.address = real
  warn.mockRestore()
})
