// Whose letters may load their pictures. It is kept on this computer.
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

const KEY = 'zv.mail.pictures'
const MOST = 500

const trusted = (): string[] => {
  const kept = readStored(KEY)
  return Array.isArray(kept) ? kept.filter((one) => typeof one === 'string') : []
}
export const showsPicturesOf = (address: string): boolean => trusted().includes(address.toLowerCase())
export const alwaysShowPicturesOf = (address: string): void =>
  writeStored(KEY, [...new Set([address.toLowerCase(), ...trusted()])].slice(0, MOST))
