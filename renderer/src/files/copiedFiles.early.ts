// Files that were copied in the system's file manager and are pasted into Files keep their place on the disk this way, so that
// folders come too and large files never pass through the window. Registered before the general way, which reads their bytes.

export const FILES_COPIED = 'zv:files-copied'

export function offerCopiedFiles(): void {
  addEventListener(
    'paste',
    (event) => {
      const files = [...(event.clipboardData?.files ?? [])]
      const taker = document.activeElement?.closest('[data-takes-files]')
      if (!files.length || !taker) return
      // Cancelled by whoever takes them.
      if (document.activeElement?.dispatchEvent(new CustomEvent(FILES_COPIED, { bubbles: true, cancelable: true, detail: files }))) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    true,
  )
}
