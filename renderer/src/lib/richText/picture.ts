// Pictures in text. The text keeps the stored address; the page is shown one that it can load.
import { mergeAttributes, type NodeViewRenderer } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'
import { fetchPicture, isForeign, siteOf, storedCopyOf } from '../heldPictures/heldPictures.ts'
import { cancelByEscape } from '../kit/cancelByEscape.ts'
import { pageAddress } from '../link/pageAddress.ts'
import { fileAddressOf } from '../widgetFrame/fileAddress.ts'
import styles from './richText.module.css'

const NARROWEST = 40
const UNKNOWN_WIDTH = 320

const view: NodeViewRenderer = ({ node, editor, getPos }) => {
  const dom = document.createElement('figure')
  const picture = document.createElement('img')
  dom.className = styles.picture ?? ''
  // The whole picture is what moves it; the browser would drag the file.
  dom.dataset.dragHandle = ''
  picture.draggable = false
  dom.append(picture)
  let current = node

  /** One from elsewhere waits for a press on its site's name. */
  const held = document.createElement('button')
  held.type = 'button'
  held.className = styles.held ?? ''
  const fetchNow = async () => {
    const wanted = String(current.attrs.src)
    const stored = await fetchPicture(wanted)
    const at = getPos()
    if (!stored || editor.isDestroyed || at === undefined || current.attrs.src !== wanted) return
    if (editor.isEditable)
      editor.view.dispatch(editor.state.tr.setNodeMarkup(at, undefined, { ...current.attrs, src: stored }).setMeta('tracked', true))
    else show()
  }
  held.addEventListener('click', () => void fetchNow())

  const show = () => {
    const { alt, title, width, textAlign } = current.attrs
    dom.dataset.align = textAlign ?? ''
    const src = storedCopyOf(String(current.attrs.src)) ?? current.attrs.src
    if (isForeign(src)) {
      held.textContent = `Show the picture from ${siteOf(src)}`
      held.title = src
      picture.removeAttribute('src')
      picture.replaceWith(held)
      return
    }
    held.replaceWith(picture)
    const address = shownAddress(src)
    if (picture.getAttribute('src') !== address) picture.src = address
    picture.dataset.src = String(current.attrs.src ?? '')
    picture.alt = alt ?? ''
    picture.title = title ?? ''
    picture.style.width = width ? `${width}px` : ''
  }
  show()

  const onPress = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    const handle = event.currentTarget as HTMLElement
    handle.setPointerCapture(event.pointerId)
    const shown = picture.getBoundingClientRect().width
    const scale = shown / (picture.offsetWidth || shown || 1) || 1
    const start = picture.offsetWidth || UNKNOWN_WIDTH
    let width = start
    const onMove = (move: PointerEvent) => {
      width = Math.max(NARROWEST, Math.round(start + (move.clientX - event.clientX) / scale))
      picture.style.width = `${width}px`
    }
    const onEnd = ({ type }: PointerEvent) => {
      handle.removeEventListener('pointermove', onMove)
      handle.removeEventListener('pointerup', onEnd)
      handle.removeEventListener('pointercancel', onEnd)
      const at = getPos()
      if (type === 'pointerup' && width !== start && at !== undefined && !editor.isDestroyed) {
        editor.view.dispatch(editor.state.tr.setNodeMarkup(at, undefined, { ...current.attrs, width, height: null }))
      } else show()
    }
    handle.addEventListener('pointermove', onMove)
    handle.addEventListener('pointerup', onEnd)
    handle.addEventListener('pointercancel', onEnd)
    cancelByEscape(handle)
  }

  return {
    dom,
    update(next) {
      if (next.type !== current.type) return false
      current = next
      show()
      return true
    },
    selectNode() {
      dom.dataset.selected = ''
      if (!editor.isEditable) return
      const handle = document.createElement('i')
      handle.title = 'Drag to resize'
      handle.addEventListener('pointerdown', onPress)
      dom.append(handle)
    },
    deselectNode() {
      delete dom.dataset.selected
      dom.querySelector('i')?.remove()
    },
    stopEvent: (event) => (event.target as Element).localName === 'i' || event.target === held,
    ignoreMutation: () => true,
  }
}

const asWidth = (element: HTMLElement) => Math.round(Number.parseFloat(element.getAttribute('width') ?? '')) || null

const shownAddress = (src: unknown) => pageAddress(fileAddressOf(String(src ?? '')))
/** Elements of this document load nothing. */
const inert = () => document.createElement('template').content.ownerDocument

export const Picture = Image.extend({
  addAttributes() {
    // Markup is drawn before the view below takes over, so it has to hold an address that can be loaded as well.
    const src = {
      default: null,
      parseHTML: (element: HTMLElement) => element.getAttribute('data-src') || element.getAttribute('src'),
      renderHTML: (attributes: Record<string, unknown>) => {
        const stored = String(attributes.src ?? '')
        // Drawn in the page, it would load before anybody has asked for it.
        if (isForeign(stored)) return { 'data-src': stored }
        const shown = shownAddress(stored)
        return shown === stored ? { src: stored } : { src: shown, 'data-src': stored }
      },
    }
    return { ...this.parent?.(), src, width: { default: null, parseHTML: asWidth }, height: { default: null, rendered: false } }
  },
  markdownTokenizer: {
    name: 'image',
    level: 'inline',
    start: '<img',
    /** A resized picture among words. */
    tokenize(source) {
      const raw = /^<img\s[^>]*>/i.exec(source)?.[0]
      if (!raw) return undefined
      const picture = new DOMParser().parseFromString(raw, 'text/html').querySelector('img')
      const href = picture?.getAttribute('src')
      return href ? { type: 'image', raw, href, text: picture?.alt, title: picture?.title, width: picture && asWidth(picture) } : undefined
    },
  },
  parseMarkdown: ({ href, text, title, width = null }, { createNode }) => createNode('image', { src: href, alt: text, title, width }),
  renderMarkdown({ attrs = {} }) {
    const { src = '', alt, title, width } = attrs
    if (!width) return `![${alt ?? ''}](${src}${title ? ` "${String(title).replace(/["\\]/g, '\\$&')}"` : ''})`
    // Markdown has no width, so a resized picture is written as markup.
    const element = inert().createElement('img')
    for (const [name, value] of Object.entries({ src, alt, title, width })) if (value) element.setAttribute(name, String(value))
    return element.outerHTML
  },
  renderHTML: ({ HTMLAttributes }) => ['img', mergeAttributes(HTMLAttributes)],
  addNodeView: () => view,
}).configure({ allowBase64: true })
