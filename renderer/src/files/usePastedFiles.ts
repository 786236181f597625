// Files that are pasted while the focus lies in Files: as they lie on the disk where that is known, else as their bytes.
import { type RefObject, useEffect } from 'react'
import { FILES_OFFERED, filesOfEvent } from '../lib/services/pastedFiles.ts'
import { isEditableTarget } from '../lib/widgetFrame/bodyHelpers.ts'
import { attempt } from './actions.ts'
import { FILES_COPIED } from './copiedFiles.early.ts'
import { takeBytesIn, takeFilesIn } from './store/takeIn.ts'

/**
 * Takes files pasted within the root element into the folder that is current at that moment.
 * Copied File objects go through takeFilesIn, which looks for their paths; offered files already
 * carry their bytes and go straight to takeBytesIn. `folder` is a dependency of the effect, so a
 * new function on each render would remove and add the listeners each time.
 */
export function usePastedFiles(root: RefObject<HTMLElement | null>, folder: () => string | null) {
  useEffect(() => {
    const own = root.current
    if (!own) return
    const take = (event: Event) => {
      // A text field keeps its own paste: the event goes on untouched, as it does when it brings
      // no files.
      if (isEditableTarget(event.target)) return
      const copied = event instanceof CustomEvent && event.type === FILES_COPIED ? (event.detail as readonly File[]) : null
      const offered = filesOfEvent(event)
      if (!copied?.length && !offered?.length) return
      event.preventDefault()
      event.stopPropagation()
      const taking = copied
        ? takeFilesIn(copied, folder())
        : takeBytesIn(
            (offered ?? []).map((file) => ({ ...file, bytes: async () => file.bytes })),
            folder(),
          )
      attempt(taking, 'The files were not added')
    }
    own.addEventListener(FILES_OFFERED, take)
    own.addEventListener(FILES_COPIED, take)
    return () => {
      own.removeEventListener(FILES_OFFERED, take)
      own.removeEventListener(FILES_COPIED, take)
    }
  }, [root, folder])
}
