// Files copied in the system's file manager come with the browser's own paste event. They take the way of all pasted files, so
// that the surface with the focus gets them; a picture copied from a program is no file and stays with the event.
import { choosePastedFiles, FILES_PASTED_EVENT, type PastedFiles } from '../../../../shared/pastedFiles.ts'

/** What had the focus at the paste: by the time that large files are read, the user may write somewhere else. */
export const pastedAt = new WeakMap<object, Element>()

async function read(copied: readonly File[]): Promise<PastedFiles> {
  const { taken, skipped } = choosePastedFiles(copied)
  const files: PastedFiles['files'] = []
  for (const file of taken) {
    try {
      const mimeType = file.type || 'application/octet-stream'
      files.push({ name: file.name, mimeType, bytes: new Uint8Array(await file.arrayBuffer()) })
    } catch (error) {
      // A folder is listed like a file and cannot be read.
      const reason = file.type === '' && file.size <= 4096 ? 'not a file' : (error as Error).message
      skipped.push({ name: file.name, reason })
    }
  }
  return { files, skipped }
}

/** The browser names a copied picture itself and dates it now. */
const isPicture = (files: readonly File[]) =>
  files.length === 1 && files[0]?.name === 'image.png' && Date.now() - files[0].lastModified < 10_000

export function takeCopiedFiles(): void {
  addEventListener(
    'paste',
    (event) => {
      const files = [...(event.clipboardData?.files ?? [])]
      if (!files.length || isPicture(files) || event.clipboardData?.types.includes('text/html')) return
      let reading: Promise<PastedFiles> | undefined
      const at = document.activeElement ?? document.body
      const detail = () => {
        reading ??= read(files).then((pasted) => {
          pastedAt.set(pasted, at)
          return pasted
        })
        return reading
      }
      // Nobody has taken them: the paste goes on as usual.
      if (dispatchEvent(new CustomEvent(FILES_PASTED_EVENT, { cancelable: true, detail }))) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    true,
  )
}
