// A widget as the desktop draws it, as markup that shows and can do nothing.
import { createRoot } from 'react-dom/client'
import type { Widget } from '../../../../shared/records/widget.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { WidgetOutputView } from '../../lib/widgetFrame/InlineWidgetBody.tsx'
import { MOST_CAPTURED_LETTERS, readStaticHtml } from './staticHtml.ts'

/** Without a new element for this long, a widget is drawn. A busy computer needs its time to read what the widget shows. */
const REST_MS = 1200
const LONGEST_MS = 15_000
const PROBE_LETTERS = 24
/** Points of a picture for each one on the page. */
const SHARPNESS = 1.5
const PROBED = new Set(['sticky', 'note', 'markdown'])

const after = (ms: number) => new Promise<void>((done) => setTimeout(done, ms))

async function comeToRest(frame: HTMLElement): Promise<void> {
  let changedAt = Date.now()
  const changes = new MutationObserver(() => (changedAt = Date.now()))
  changes.observe(frame, { childList: true, subtree: true })
  const end = changedAt + LONGEST_MS
  for (let now = changedAt; now < end && now - changedAt < REST_MS; now = Date.now()) await after(changedAt + REST_MS - now)
  changes.disconnect()
}

/** A page is light for everybody, whatever the window is now. */
function makeLight(frame: HTMLElement): void {
  const chosen = document.documentElement.style
  for (const sheet of document.styleSheets)
    for (const rule of sheet.cssRules) {
      if (!(rule instanceof CSSStyleRule) || rule.selectorText !== ':root') continue
      for (const name of rule.style)
        if (name.startsWith('--') && !chosen.getPropertyValue(name)) frame.style.setProperty(name, rule.style.getPropertyValue(name))
    }
  frame.style.colorScheme = 'light'
}

/** Visitors can't reach the pictures of this computer, so these go along, as large as they are seen. */
async function takePictures(frame: HTMLElement): Promise<void> {
  const pictures = [...frame.querySelectorAll('img')]
  // Out of sight, a picture that waits until it is seen would never come.
  for (const picture of pictures) picture.loading = 'eager'
  const come = Promise.allSettled(pictures.map(async (picture) => picture.decode()))
  await Promise.race([come, after(LONGEST_MS)])
  let room = MOST_CAPTURED_LETTERS / 2
  for (const picture of pictures) {
    const { naturalWidth, naturalHeight, clientWidth, clientHeight } = picture
    if (!naturalWidth || !clientWidth || picture.src.startsWith('data:')) continue
    const scale = Math.min(1, SHARPNESS * Math.max(clientWidth / naturalWidth, clientHeight / naturalHeight))
    const canvas = document.createElement('canvas')
    canvas.width = Math.ceil(naturalWidth * scale)
    canvas.height = Math.ceil(naturalHeight * scale)
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    try {
      const drawn = canvas.toDataURL('image/webp', 0.8)
      room -= drawn.length
      if (room < 0) return
      picture.src = drawn
    } catch {
      // It is from elsewhere, and stays out of the page.
    }
  }
}

/** Before the captured markup, which has no styles of its own. */
const PAGE = '<style>body{margin:0;font-family:system-ui,sans-serif}</style>'

export async function captureWidgetHtml(widget: Widget): Promise<string | null> {
  const { kind, content, width, height } = widget
  const frame = document.createElement('div')
  // Laid out, or it would have no visible text; out of sight and out of reach.
  frame.style.cssText = `position:fixed;top:0;left:-10000px;width:${Math.max(120, width)}px;height:${Math.max(80, height)}px;pointer-events:none;display:flex;flex-direction:column`
  makeLight(frame)
  frame.inert = true
  document.body.append(frame)
  const root = createRoot(frame)
  try {
    await bodyOfKind(kind)?.load()
    root.render(
      <div style={{ display: 'flex', flexDirection: 'column', height: '100%', background: 'var(--surface)', color: 'var(--text)' }}>
        <WidgetOutputView widget={widget} />
      </div>,
    )
    await comeToRest(frame)
    await takePictures(frame)
    const html = readStaticHtml(frame, PROBED.has(kind) ? content.trim().slice(0, PROBE_LETTERS) : '')
    return html && html.length <= MOST_CAPTURED_LETTERS ? PAGE + html : null
  } catch (error) {
    console.error('[live desks] a widget could not be captured:', error)
    return null
  } finally {
    try {
      root.unmount()
    } catch {
      // It is removed all the same.
    }
    frame.remove()
  }
}
