// Files copied in the system's file manager and pasted into the application.
import { FILES_PASTED_EVENT, type PastedFiles } from '../../shared/pastedFiles.ts'
import { event, type Link, type Page } from '../family.ts'

const fromCore = event<[PastedFiles]>('clipboard:pasteFiles')

export const pastedFiles = {
  onPaste: {
    ...fromCore,
    page:
      (link: Link) =>
      (run: (pasted: PastedFiles) => void): (() => void) => {
        const page = globalThis as unknown as EventTarget
        const take = (event: Event) => {
          event.preventDefault()
          void (event as CustomEvent<() => Promise<PastedFiles>>).detail().then(run)
        }
        page.addEventListener(FILES_PASTED_EVENT, take)
        const remove = link.on(fromCore.event, (pasted) => run(pasted as PastedFiles))
        return () => {
          page.removeEventListener(FILES_PASTED_EVENT, take)
          remove()
        }
      },
  },
}

declare module '../api.ts' {
  interface Api {
    readonly pastedFiles: Page<typeof pastedFiles>
  }
}
