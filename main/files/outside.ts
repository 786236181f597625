// Fetches from the outside for addresses that come from content: nothing of this computer or its network is reached, nobody is
// signed in, and the name is resolved once, so that it cannot lead somewhere else afterwards.
import { lookup as resolveName } from 'node:dns/promises'
import { type IncomingMessage, request as requestPlain } from 'node:http'
import { request as requestSecure } from 'node:https'
import { BlockList, isIP, type LookupFunction } from 'node:net'

// Two lists: one would also hold addresses of the older kind against the ranges of the newer.
const inside = { 4: new BlockList(), 6: new BlockList() }
for (const range of [
  '0.0.0.0/8',
  '10.0.0.0/8',
  '100.64.0.0/10',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.0.0.0/24',
  '192.168.0.0/16',
  '198.18.0.0/15',
  '224.0.0.0/3',
]) {
  const [net = '', bits] = range.split('/')
  inside[4].addSubnet(net, Number(bits), 'ipv4')
}
// Everything but the public range; within it, the forms that carry an address of the older kind.
inside[6].addSubnet('::', 3, 'ipv6')
inside[6].addSubnet('4000::', 2, 'ipv6')
inside[6].addSubnet('8000::', 1, 'ipv6')
inside[6].addSubnet('2002::', 16, 'ipv6')
inside[6].addSubnet('2001::', 32, 'ipv6')

export const isPublicAddress = (address: string): boolean => {
  const kind = isIP(address)
  return (kind === 4 || kind === 6) && !inside[kind].check(address, `ipv${kind}`)
}

/** Whether a page at this address comes from outside; rejects when its name is unknown. */
export async function leadsOutside({ hostname }: URL): Promise<boolean> {
  const host = hostname.replace(/^\[|\]$/g, '').replace(/\.$/, '')
  if (isIP(host)) return isPublicAddress(host)
  // Browsers know these names also where the system does not.
  if (/(?:^|\.)localhost$/i.test(host)) return false
  return (await resolveName(host, { all: true })).every(({ address }) => isPublicAddress(address))
}

export interface OutsideAnswer {
  /** Where the answer came from in the end. */
  address: string
  status: number
  statusText: string
  headers: IncomingMessage['headers']
  body: AsyncIterable<Uint8Array>
  /** Ends the transfer. */
  cancel(): void
}
export interface OutsideOptions {
  headers?: Readonly<Record<string, string>>
  signal?: AbortSignal
  /** Only tests reach their own server. */
  mayReach?: (address: string) => boolean
  mostRedirects?: number
  /** Whether a redirect may lead there. */
  mayFollow?: (to: URL) => boolean
}

const REFUSED = 'That address belongs to this computer or its network, so it was not opened.'

/** Rejects with a whole sentence for refused addresses, and with the system's error for everything else. */
export async function fetchOutside(address: string, options: OutsideOptions = {}): Promise<OutsideAnswer> {
  const { mostRedirects = 8, mayFollow = () => true } = options
  let url = new URL(address)
  for (let redirects = 0; redirects <= mostRedirects; redirects++) {
    const answer = await ask(url, options)
    const { statusCode = 0, statusMessage = '', headers } = answer
    if (![301, 302, 303, 307, 308].includes(statusCode) || !headers.location) {
      return { address: url.href, status: statusCode, statusText: statusMessage, headers, body: answer, cancel: () => answer.destroy() }
    }
    answer.destroy()
    url = new URL(headers.location, url)
    if (!mayFollow(url)) throw new Error('That address leads to another site.')
  }
  throw new Error('That address leads from one to the next without end.')
}

/** The whole answer, or null when it is longer than that. */
export async function readUpTo(most: number, { headers, body }: Pick<OutsideAnswer, 'headers' | 'body'>): Promise<Buffer | null> {
  if (Number(headers['content-length']) > most) return null
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const piece of body) {
    length += piece.length
    if (length > most) return null
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

function ask(url: URL, { headers, signal, mayReach = isPublicAddress }: OutsideOptions): Promise<IncomingMessage> {
  if (!/^https?:$/.test(url.protocol)) throw new Error('Only web (http or https) addresses can be opened.')
  const host = url.hostname.replace(/^\[|\]$/g, '')
  // A number is never looked up.
  if (isIP(host) && !mayReach(host)) throw new Error(REFUSED)
  const lookup: LookupFunction = (name, options, done) => {
    resolveName(name, { ...options, all: true }).then(
      (found) => {
        const open = found.filter((one) => mayReach(one.address))
        const [first] = open
        if (!first) done(new Error(REFUSED), '')
        else if (options.all) done(null, open)
        else done(null, first.address, first.family)
      },
      (error: NodeJS.ErrnoException) => done(error, ''),
    )
  }
  return new Promise((give, fail) => {
    const send = url.protocol === 'https:' ? requestSecure : requestPlain
    const sent = send(url, { auth: '', lookup, signal, agent: false, headers: { ...headers, 'accept-encoding': 'identity' } }, give)
    sent.on('error', fail).end()
  })
}
