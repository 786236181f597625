// Files between the window and the disk: where a dropped or pasted file really is, and files that can be dragged out.
import type { Link } from './link.ts'
import type { OpenWindow } from './openWindow.ts'

export function serveFileHandles(link: Link, windows: () => readonly OpenWindow[]): void {
  // The page lays the files out under a name of its own for as long as it waits.
  link.serveOwn('files.paths', async ({ window }, [name, count]) => {
    const page = windows().find((one) => one === window)?.page
    if (!page) return []
    const place = `globalThis[${JSON.stringify(String(name))}]`
    return Promise.all(
      Array.from({ length: Math.min(Number(count), 5000) }, async (_, index) => {
        try {
          const { result } = await page.send('Runtime.evaluate', { expression: `${place}[${index}]` })
          if (!result.objectId) return null
          const { path } = await page.send('DOM.getFileInfo', { objectId: result.objectId })
          await page.send('Runtime.releaseObject', { objectId: result.objectId })
          return path || null
        } catch {
          // A file made in the page has no place on the disk.
          return null
        }
      }),
    )
  })
}

/** Only a file that came from the disk leaves the window as a file, so the core puts it into a hidden field first. */
export async function offerFiles(window: OpenWindow, paths: readonly string[]): Promise<void> {
  const expression = `(() => {
    let field = document.getElementById('ombrix-offered')
    if (!field) {
      field = Object.assign(document.createElement('input'), { type: 'file', multiple: true, id: 'ombrix-offered', hidden: true })
      document.body.append(field)
    }
    return field
  })()`
  const { result } = await window.page.send('Runtime.evaluate', { expression })
  if (result.objectId) await window.page.send('DOM.setFileInputFiles', { files: [...paths], objectId: result.objectId })
}
