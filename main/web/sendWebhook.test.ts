import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { sendWebhook } from './sendWebhook.ts'

test('a webhook tells how the address answered', async () => {
  const got: unknown[] = []
  const server = createServer((request, response) => {
    if (request.url === '/silent') return
    let body = ''
    request.on('data', (part) => {
      body += part
    })
    request.on('end', () => {
      got.push([request.method, request.headers['content-type'], body])
      response.writeHead(request.url === '/gone' ? 404 : 200).end()
    })
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const at = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  expect(await sendWebhook({ url: 'file:///etc/passwd' })).toEqual({ ok: false, status: null, error: 'Enter a valid http(s) URL.' })
  expect(await sendWebhook({ url: at, body: '{"a":1}', method: 'put' })).toEqual({ ok: true, status: 200, error: null })
  expect(await sendWebhook({ url: `${at}/gone` })).toEqual({ ok: false, status: 404, error: 'HTTP 404' })
  expect(await sendWebhook({ url: `${at}/silent` }, 100)).toEqual({ ok: false, status: null, error: 'Request timed out.' })
  expect(got).toEqual([
    ['PUT', 'application/json', '{"a":1}'],
    ['POST', 'application/json', ''],
  ])
  server.closeAllConnections()
  server.close()
})
