// What whoever runs the service may set, read from the environment once.
import { randomBytes } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'

export interface Settings {
  /** Of database, files, key and backups. */
  folder: string
  host: string
  port: number
  /** What links and mails name; without it the address at which the service answers. */
  publicUrl: string
  tls: { cert: Buffer; key: Buffer } | null
  trustProxy: boolean
  smtpUrl: string
  mailFrom: string
  turnUrl: string
  turnSecret: string
  /** 32 bytes that seal what has to be read again. */
  key: Buffer
  /** The provider's address; another one is a gateway of the organisation. */
  aiUrl: string
  /** Where pages for browsers send people who have no OmbrixDesk yet. */
  websiteUrl: string
}

const isRoot = process.getuid?.() === 0
const ownFolder = () => (isRoot ? '/var/lib/ombrixdesk-service' : join(homedir(), '.local', 'share', 'ombrixdesk-service'))

export function readSettings(env: NodeJS.ProcessEnv = process.env): Settings {
  const folder = resolve(env.DATA || ownFolder())
  if (!env.TLS_CERT !== !env.TLS_KEY) throw new Error('TLS_CERT and TLS_KEY belong together: set both, or neither.')
  return {
    folder,
    host: env.HOST || '127.0.0.1',
    port: Number(env.PORT || 8790),
    publicUrl: (env.PUBLIC_URL ?? '').replace(/\/+$/, ''),
    tls: env.TLS_CERT && env.TLS_KEY ? { cert: readFileSync(env.TLS_CERT), key: readFileSync(env.TLS_KEY) } : null,
    trustProxy: env.TRUST_PROXY === '1',
    smtpUrl: env.SMTP_URL ?? '',
    mailFrom: env.MAIL_FROM || 'OmbrixDesk <no-reply@localhost>',
    turnUrl: env.TURN_URL ?? '',
    turnSecret: env.TURN_SECRET ?? '',
    key: readKey(folder, env),
    aiUrl: (env.ANTHROPIC_BASE_URL || 'https://api.anthropic.com').replace(/\/+$/, ''),
    websiteUrl: env.WEBSITE_URL ?? '',
  }
}

function readKey(folder: string, { SERVICE_KEY: given, DATABASE_URL: server }: NodeJS.ProcessEnv): Buffer {
  const path = join(folder, 'key')
  if (!given && !existsSync(path)) {
    // Services on several computers would each make one of their own, and none could read what another sealed.
    if (server) throw new Error('Set SERVICE_KEY: 32 random bytes in Base64, the same for every service of this database.')
    mkdirSync(folder, { recursive: true, mode: isRoot ? 0o711 : 0o700 })
    const fresh = `${path}-${process.pid}`
    writeFileSync(fresh, randomBytes(32).toString('base64'), { mode: 0o600 })
    try {
      linkSync(fresh, path)
    } catch (error) {
      // Another service of this folder was faster.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    } finally {
      rmSync(fresh)
    }
  }
  const key = Buffer.from(given || readFileSync(path, 'utf8'), 'base64')
  if (key.length !== 32) throw new Error(`${given ? 'SERVICE_KEY' : path} does not hold 32 bytes in Base64.`)
  return key
}
