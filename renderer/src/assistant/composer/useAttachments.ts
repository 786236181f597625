// The tray of files above the composer. Like the words, they are still there when the panel was closed meanwhile.
import { newId } from '../../../../shared/newId.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { attachmentRefusal, type ComposerAttachment, classOfFile, prepareDocument, preparePicture } from './attachments.ts'

export interface Attachments {
  tray: readonly ComposerAttachment[]
  add(files: readonly File[]): void
  remove(id: string): void
  clear(): void
  /** What was refused says so once, not in every later chat. */
  forgetRefused(): void
}

const useTray = createWindowStore<{ tray: readonly ComposerAttachment[] }>(() => ({ tray: [] }))

export function useAttachments(): Attachments {
  const tray = useTray((state) => state.tray)
  const change = (next: (tray: readonly ComposerAttachment[]) => readonly ComposerAttachment[]) =>
    useTray.setState((state) => ({ tray: next(state.tray) }))
  const put = (entry: ComposerAttachment) => change((all) => all.map((one) => (one.id === entry.id ? entry : one)))

  async function prepare(id: string, kind: 'image' | 'file', file: File) {
    const { name } = file
    try {
      if (kind === 'image') put({ id, name, kind, status: 'ready', ...(await preparePicture(file)) })
      else put({ id, name, kind, status: 'ready', ...(await prepareDocument(file)) })
    } catch (error) {
      const said = (error instanceof Error && error.message) || `“${name}” could not be read.`
      put({ id, name, kind, status: 'error', error: said })
    }
  }
  return {
    tray,
    add(files) {
      for (const file of files) {
        const refusal = attachmentRefusal(file, useTray.getState().tray)
        const kind = classOfFile(file)
        const id = newId()
        if (refusal || !kind) {
          change((all) => [...all, { id, name: file.name, kind: kind ?? 'other', status: 'error', error: refusal ?? '' }])
          continue
        }
        change((all) => [...all, { id, name: file.name, kind, status: 'reading' }])
        void prepare(id, kind, file)
      }
    },
    remove: (id) => change((all) => all.filter((one) => one.id !== id)),
    clear: () => change(() => []),
    forgetRefused() {
      if (useTray.getState().tray.some(({ status }) => status === 'error')) change((all) => all.filter(({ status }) => status !== 'error'))
    },
  }
}
