// Pictures and films on somebody else's server. Loading one tells its owner who opened the text, and its address may carry words of the
// desk away: a received document, or a text that talked the assistant round, needs no more. So it waits until the user asks for it.
import { api } from '../api/index.ts'
import { showNotice } from '../notice/notices.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export const isForeign = (address: unknown): boolean => typeof address === 'string' && /^\s*(?:https?:|[\\/]{2})/i.test(address)

/** Without a site the address itself. */
export const siteOf = (address: string): string => URL.parse(address.trim())?.hostname.replace(/^www\./, '') || address

/** Stored copies of what the user has asked for, by its address elsewhere. */
export const useFetchedPictures = createWindowStore<{ stored: Readonly<Record<string, string>> }>(() => ({ stored: {} }))

/** For texts that cannot be changed, or not yet. */
export const storedCopyOf = (address: string): string | undefined => useFetchedPictures.getState().stored[address]

const underWay = new Map<string, Promise<string | null>>()

/** The core fetches it once and keeps it, so that its owner hears of nobody else. Null when it could not be had. */
export function fetchPicture(address: string): Promise<string | null> {
  const known = storedCopyOf(address)
  if (known) return Promise.resolve(known)
  const asked = underWay.get(address) ?? fetchNow(address).finally(() => underWay.delete(address))
  underWay.set(address, asked)
  return asked
}

async function fetchNow(address: string): Promise<string | null> {
  try {
    const answer = await api.files.ingestUrl(address.trim())
    if (!answer.ok) throw new Error(answer.error)
    const stored = `zv-file://${answer.file.id}`
    useFetchedPictures.setState(({ stored: known }) => ({ stored: { ...known, [address]: stored } }))
    return stored
  } catch (error) {
    console.warn('[pictures] a picture from elsewhere could not be fetched:', error)
    showNotice({ text: (error instanceof Error && error.message) || 'The picture could not be fetched.', icon: 'warning' }, 8000)
    return null
  }
}
