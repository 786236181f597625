// Passwords and tokens are kept as hashes only; what has to be read again is sealed with the service's key.
import { createCipheriv, createDecipheriv, createHash, createHmac, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto'

export const newToken = (bytes = 24): string => randomBytes(bytes).toString('base64url')
export const hashToken = (token: string): Buffer => createHash('sha256').update(token).digest()
export const newCode = (): string => String(randomInt(1_000_000)).padStart(6, '0')

/** 32 MiB and some 0.2 s each; a few at a time, or sign-ins would take all memory and all threads. */
const COST = { N: 2 ** 15, r: 8, p: 3, maxmem: 2 ** 26 }
const AT_ONCE = 3
let running = 0
const line: (() => void)[] = []
async function derive(password: string, salt: Buffer): Promise<Buffer> {
  // Whoever ends hands the place on, so that nobody who comes at that moment takes it as well.
  if (running >= AT_ONCE) await new Promise<void>((go) => line.push(go))
  else running++
  try {
    return await new Promise((done, failed) =>
      scrypt(password.normalize('NFKC'), salt, 32, COST, (error, key) => (error ? failed(error) : done(key))),
    )
  } finally {
    const next = line.shift()
    if (next) next()
    else running--
  }
}
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64')} ${(await derive(password, salt)).toString('base64')}`
}
const nobodys = `${Buffer.alloc(16).toString('base64')} ${Buffer.alloc(32).toString('base64')}`
/** Where there is no password, this takes as long as with a wrong one. */
export async function isPassword(password: string, stored: string | null | undefined): Promise<boolean> {
  const [salt = '', key = ''] = (stored || nobodys).split(' ')
  const isRight = timingSafeEqual(await derive(password, Buffer.from(salt, 'base64')), Buffer.from(key, 'base64'))
  return isRight && !!stored
}

export function makeSecrets(key: Buffer) {
  const signingKey = createHmac('sha256', key).update('sign').digest()
  return {
    seal(text: string): string {
      const nonce = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', key, nonce)
      return Buffer.concat([nonce, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()]).toString('base64')
    },
    open(sealed: string): string {
      const bytes = Buffer.from(sealed, 'base64')
      const cipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12))
      cipher.setAuthTag(bytes.subarray(-16))
      return Buffer.concat([cipher.update(bytes.subarray(12, -16)), cipher.final()]).toString('utf8')
    },
    /** Short codes need it instead of a plain hash: there are only a million of them. */
    sign: (text: string): string => createHmac('sha256', signingKey).update(text).digest('base64url'),
  }
}
export type Secrets = ReturnType<typeof makeSecrets>
export const isSame = (one: string, other: string): boolean => timingSafeEqual(hashToken(one), hashToken(other))
