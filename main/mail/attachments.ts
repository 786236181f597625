// Opens and saves what came with a message.
import { mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { isObject } from '../../shared/records/common.ts'
import type { AttachmentChoice, MailMessage } from '../../shared/records/mail.ts'
import { askWhereToSave } from '../calls/dialogs.ts'
import { fileStem, writeWhole } from '../export/saveFile.ts'
import { platform } from '../platform/contract.ts'
import type { MailConfig } from './account.ts'
import { INBOX, readMessage } from './imap.ts'
import { readMoved } from './moved.ts'
import { parseMail, toMessage } from './reading.ts'

/** Kinds that only show something. A stranger's program must not start because somebody wanted to look at it. */
const SHOWN =
  /\.(pdf|png|jpe?g|gif|webp|bmp|tiff?|heic|txt|md|csv|json|ics|vcf|eml|epub|docx?|xlsx?|pptx?|od[tsp]|rtf|pages|numbers|key|mp[34]|m4[av]|mov|webm|wav|ogg|flac|zip)$/i

const OPENED = 'ombrix-mail-'
const DAY_MS = 86_400_000
const MINUTE_MS = 60_000

/** Offers and contracts would pile up there. One that somebody has written on since holds words that stand nowhere else. */
export async function removeOpenedAttachments(now = Date.now()): Promise<void> {
  const { tempFolder } = platform().host
  for (const name of await readdir(tempFolder)) {
    if (!name.startsWith(OPENED)) continue
    const folder = join(tempFolder, name)
    try {
      const openedAt = Number(/^\d+(?=-)/.exec(name.slice(OPENED.length))?.[0]) || (await stat(folder)).birthtimeMs
      if (now - openedAt < DAY_MS) continue
      const changes = await Promise.all((await readdir(folder)).map(async (file) => (await stat(join(folder, file))).mtimeMs))
      if (changes.every((at) => at < openedAt + MINUTE_MS)) await rm(folder, { recursive: true })
    } catch (error) {
      console.warn('[mail] an opened attachment could not be removed:', error)
    }
  }
}

export function readChoice(value: unknown): AttachmentChoice {
  const { uid, filename, index } = isObject(value) ? value : {}
  return { uid: Number(uid), filename: typeof filename === 'string' ? filename : '', index: Number(index) }
}

export async function readAttachment(config: MailConfig, { uid, filename, index }: AttachmentChoice): Promise<Uint8Array> {
  const mail = (await readMessage(config, { folder: INBOX, uid }, true)) ?? (await readMoved(config, uid, true))?.mail
  const named = mail?.attachments.filter((one) => one.filename === filename) ?? []
  const wanted = mail?.attachments[index]
  const content = (wanted && named.includes(wanted) ? wanted : named[0])?.content
  if (!content) throw new Error('This attachment is no longer on the mail server.')
  return content
}

/** A letter within a letter. */
export async function readAttachedLetter(config: MailConfig, choice: AttachmentChoice): Promise<MailMessage> {
  return toMessage(choice.uid, await parseMail(await readAttachment(config, choice)))
}

/** False when the user thought better of it. */
export async function saveAttachment(config: MailConfig, choice: AttachmentChoice): Promise<boolean> {
  const path = await askWhereToSave('Save attachment', fileStem(choice.filename, 'attachment'))
  if (path) await writeWhole(path, await readAttachment(config, choice))
  return path !== null
}

export async function openAttachment(config: MailConfig, choice: AttachmentChoice): Promise<void> {
  const name = fileStem(choice.filename, 'attachment')
  if (!SHOWN.test(name)) {
    await saveAttachment(config, choice)
    return
  }
  const content = await readAttachment(config, choice)
  const { host, system } = platform()
  // A folder of its own, which nobody else on this computer can read.
  const path = join(await mkdtemp(join(host.tempFolder, `${OPENED}${Date.now()}-`)), name)
  await writeWhole(path, content)
  const opened = await system.openPath(path)
  if (!opened.ok) throw new Error('No program for such files was found. Save it instead.')
}
