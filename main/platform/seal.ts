// AES-256-GCM: version byte, nonce, tag, then the text.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Bytes } from './contract.ts'

export function sealWith(key: Buffer, text: string): Bytes {
  const nonce = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', key, nonce)
  const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([Buffer.from([1]), nonce, cipher.getAuthTag(), body])
}

export function openWith(key: Buffer, sealed: Bytes): string {
  if (sealed[0] !== 1 || sealed.length < 29) throw new Error('This secret is damaged or comes from a newer version.')
  const cipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(1, 13))
  cipher.setAuthTag(sealed.subarray(13, 29))
  return Buffer.concat([cipher.update(sealed.subarray(29)), cipher.final()]).toString('utf8')
}
