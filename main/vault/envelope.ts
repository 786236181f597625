// How the vault turns a password into a key, and texts into what only that key opens.
import { createCipheriv, createDecipheriv, pbkdf2, randomBytes } from 'node:crypto'
import { promisify } from 'node:util'
import type { Sealed } from '../../shared/records/vault.ts'

export const ITERATIONS = 600_000
export const KEY_LEN_BYTES = 32
export const SALT_LEN_BYTES = 16
const IV_LEN_BYTES = 12
const TAG_LEN_BYTES = 16
const CIPHER = 'aes-256-gcm'

const derive = promisify(pbkdf2)

/** Takes a quarter of a second, beside the core's own thread. */
export const deriveKey = (masterPassword: string, salt: Buffer, iterations: number): Promise<Buffer> =>
  derive(masterPassword, salt, iterations, KEY_LEN_BYTES, 'sha256')

export function aesGcmEncrypt(key: Uint8Array, plaintext: string): Sealed {
  const iv = randomBytes(IV_LEN_BYTES)
  const cipher = createCipheriv(CIPHER, key, iv, { authTagLength: TAG_LEN_BYTES })
  const ciphertext = Buffer.concat([cipher.update(plaintext, 'utf8'), cipher.final(), cipher.getAuthTag()])
  return { iv: iv.toString('base64'), ciphertext: ciphertext.toString('base64') }
}

/** null for another key and for anything that was changed, shortened or never was a cipher text. */
export function aesGcmDecrypt(key: Uint8Array, { iv, ciphertext }: Sealed): string | null {
  try {
    const bytes = Buffer.from(ciphertext, 'base64')
    const start = Buffer.from(iv, 'base64')
    const end = bytes.length - TAG_LEN_BYTES
    if (end < 0 || start.length !== IV_LEN_BYTES) return null
    const decipher = createDecipheriv(CIPHER, key, start, { authTagLength: TAG_LEN_BYTES })
    decipher.setAuthTag(bytes.subarray(end))
    return Buffer.concat([decipher.update(bytes.subarray(0, end)), decipher.final()]).toString('utf8')
  } catch {
    return null
  }
}
