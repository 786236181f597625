// Keeps a site in a small page of the window's own. The browser's element for sites begins anew wherever it is put into the document; a
// frame is moved with all that lives in it.
import type { Controlled } from './element.ts'

/** Served by the core. */
const HOLDER = '/-/holder'

export interface Held {
  frame: HTMLIFrameElement
  /** Once the frame is in the document. */
  site: Promise<Controlled>
}

/** `prepare` listens to the site before anything happens in it. */
export function holdSite(session: string, prepare: (site: Controlled) => void): Held {
  const frame = document.createElement('iframe')
  frame.src = HOLDER
  // Whoever places it writes its whole style.
  frame.setAttribute('frameborder', '0')
  const site = new Promise<Controlled>((done) => {
    const fill = () => {
      const page = frame.contentDocument
      if (!page?.body || page.URL === 'about:blank') return
      frame.removeEventListener('load', fill)
      const made = page.createElement('controlledframe') as Controlled
      made.setAttribute('partition', session)
      prepare(made)
      page.body.append(made)
      // Given back to the frame once a menu or dialog has closed, the keyboard would stay with the page around the site. Only when the
      // browser is through with that can it go on. At a press on the site it goes on by itself.
      const passOn = () => {
        if (document.activeElement !== frame) return
        made.blur()
        made.focus({ preventScroll: true })
      }
      let waiting: ReturnType<typeof setTimeout> | undefined
      frame.contentWindow?.addEventListener('focus', () => {
        clearTimeout(waiting)
        waiting = setTimeout(passOn)
      })
      frame.contentWindow?.addEventListener('blur', () => clearTimeout(waiting))
      done(made)
    }
    frame.addEventListener('load', fill)
  })
  return { frame, site }
}

/** Unlike inserting it, this leaves what the element holds as it is. */
export function moveInto(place: Element, element: Element): void {
  ;(place as Element & Pick<Document, 'moveBefore'>).moveBefore(element, null)
}
