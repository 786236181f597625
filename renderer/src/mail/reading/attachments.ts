// What came with a message. It is fetched from the server when somebody wants it.
import type { AttachmentChoice } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice, useNoticeStore, type WindowNotice } from '../../lib/notice/notices.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

const NOTICE_MS = 8000
const SLOW_MS = 500

const withReason = (error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) })
const tellFailed = (text: string) => showNotice({ text, icon: 'error' }, NOTICE_MS)

/** The letter within a letter that is being read. */
export const useAttachedLetter = createWindowStore<{ file: AttachmentChoice | null }>(() => ({ file: null }))

export async function openAttachment(file: AttachmentChoice): Promise<void> {
  if (/\.eml$/i.test(file.filename)) return useAttachedLetter.setState({ file })
  const fetching: WindowNotice = { text: `Fetching “${file.filename}”…`, icon: 'download' }
  const slow = setTimeout(() => showNotice(fetching), SLOW_MS)
  const answer = await api.mail.openAttachment(file).catch(withReason)
  clearTimeout(slow)
  useNoticeStore.getState().clear(fetching)
  if (!answer.ok) tellFailed(`“${file.filename}” could not be opened. ${answer.error}`)
}

export async function saveAttachment(file: AttachmentChoice): Promise<void> {
  const answer = await api.mail.saveAttachment(file).catch(withReason)
  if (!answer.ok) tellFailed(`“${file.filename}” could not be saved. ${answer.error}`)
  else if (answer.saved) showNotice({ text: `“${file.filename}” is saved.`, icon: 'download_done' }, NOTICE_MS)
}
