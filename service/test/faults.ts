// For tests: a proxy in front of a running service that spoils requests and frames on demand, so that clients meet the real service over a bad line.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import WebSocket, { WebSocketServer } from 'ws'

/** `lose`: the service hears it, its answer never arrives. A number: that many milliseconds late. */
export type Fault = 'refuse' | 'lose' | 'repeat' | number

/** `loseEvery` 10: every tenth frame gets lost, whichever way it goes. Whoever signs in, or says that it is there, is let through. */
export async function startFaults(service: string, { loseEvery = 0 } = {}) {
  let frames = 0
  const isLost = (type: string) => loseEvery > 0 && !/^(authenticate|ping)/.test(type) && ++frames % loseEvery === 0
  const faults: { what: string; fault: Fault }[] = []
  const faultOf = (what: string) => {
    const at = faults.findIndex((planned) => what.startsWith(planned.what))
    return at < 0 ? null : (faults.splice(at, 1)[0]?.fault ?? null)
  }
  const late = async (fault: Fault | null) => typeof fault === 'number' && (await new Promise((done) => setTimeout(done, fault)))

  const server = createServer(async (request, response) => {
    const parts: Buffer[] = []
    for await (const part of request) parts.push(part)
    const fault = faultOf(`${request.method} ${request.url}`)
    if (fault === 'refuse') return void response.writeHead(503).end()
    await late(fault)
    const { host, connection, 'content-length': _, 'transfer-encoding': __, ...headers } = request.headers
    const pass = () =>
      fetch(service + request.url, {
        method: request.method,
        headers: headers as Record<string, string>,
        ...(parts.length ? { body: Buffer.concat(parts) } : {}),
      })
    let answer = await pass()
    if (fault === 'repeat') answer = await pass()
    if (fault === 'lose') return void response.destroy()
    response
      .writeHead(answer.status, { 'content-type': answer.headers.get('content-type') ?? '' })
      .end(Buffer.from(await answer.arrayBuffer()))
  })
  new WebSocketServer({ server }).on('connection', (window) => {
    const line = new WebSocket(`${service.replace('http', 'ws')}/ws`)
    const opened = new Promise((done) => line.once('open', done))
    const pass = async (frame: string, to: WebSocket) => {
      const { type } = JSON.parse(frame)
      const fault = isLost(type) ? 'lose' : faultOf(type)
      await late(fault)
      if (fault === 'refuse') return window.terminate()
      for (let times = fault === 'lose' ? 0 : fault === 'repeat' ? 2 : 1; times > 0; times--) to.send(frame)
    }
    window.on('message', (data) => void opened.then(() => pass(String(data), line)))
    line.on('message', (data) => void pass(String(data), window))
    window.on('close', () => line.close())
    line.on('close', (code) => window.close(code))
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** The next request ("PUT /workspace/items") or frame ("yjsUpdate") that begins so, once. */
    fault: (what: string, fault: Fault) => void faults.push({ what, fault }),
    stop() {
      server.close()
      server.closeAllConnections()
    },
  }
}
