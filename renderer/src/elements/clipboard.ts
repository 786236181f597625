// Elements on their way through the clipboard, between slides and decks. What comes from elsewhere becomes a text, a table or a picture.
import { fitElements } from '../../../shared/design/rescale.ts'
import { form } from '../../../shared/interchange/forms.ts'
import { nodesMarkup } from '../../../shared/interchange/markup.ts'
import { elementForms } from '../../../shared/interchange/offers/elementForms.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import { boundsOf } from '../../../shared/slides/arrange.ts'
import { isSlideElement } from '../../../shared/slides/deck.ts'
import { elementText, hasWords } from '../../../shared/slides/text.ts'
import type { SlideElement } from '../../../shared/slides/types.ts'
import { type ClipboardInput, inputOf, isDrawnCopy, offerOf } from '../lib/pastePayload/clipboardForms.ts'
import { pictureInFile } from '../lib/pastePayload/drawMarkup.ts'
import { pasteOffer } from '../lib/pastePayload/insertOffer.ts'
import { ELEMENTS_TYPE } from '../lib/pastePayload/ownTypes.ts'
import { readSystemClipboard } from '../lib/pastePayload/systemClipboard.ts'
import type { ElementHost } from './host.ts'
import { elementsTarget, insertElements, isEmptyOffer } from './insertElements.ts'
import { addCopies, placePicture } from './place.ts'

const VERSION = 1

type Size = ElementHost['size']

/** Of this window, for a clipboard that holds nothing else. */
let lastCopy: readonly SlideElement[] = []
let lastSize: Size | undefined
export const copiedElements = (): readonly SlideElement[] => lastCopy

const wordsOf = (elements: readonly SlideElement[]) =>
  elements
    .flatMap((element) => {
      if (hasWords(element)) return elementText(element)
      return element.type === 'table' ? element.cells.map((row) => row.join('\t')).join('\n') : []
    })
    .join('\n')

/** For mail and documents of other makers. A group of shapes says nothing without its picture, which they could not read. */
function markupOf(elements: readonly SlideElement[]): string {
  const forms = elementForms(elements, form('native', { kind: 'slide', elements: [...elements] }), '')
  const first = forms.find(({ kind }) => kind === 'docNodes' || kind === 'rows' || kind === 'svg')
  const nodes = forms.find((one) => one.kind === 'docNodes')
  return first?.kind !== 'svg' && nodes ? nodesMarkup(nodes.value) : ''
}

export function copySelection(host: Pick<ElementHost, 'chosen' | 'refresh' | 'size'>, data?: DataTransfer | null): boolean {
  const { chosen, size } = host
  if (!chosen.length) return false
  lastCopy = chosen
  lastSize = size
  // The menus read what can be pasted from here.
  host.refresh()
  if (data) {
    data.setData(ELEMENTS_TYPE, JSON.stringify({ v: VERSION, app: 'slide', elements: chosen, page: { w: size.w, h: size.h } }))
    data.setData('text/plain', wordsOf(chosen))
    const markup = markupOf(chosen)
    if (markup) data.setData('text/html', markup)
  }
  return true
}

export function removeSelection(host: ElementHost): boolean {
  const { selected } = host
  return selected.size > 0 && host.changeElements((elements) => elements.filter(({ id }) => !selected.has(id)))
}

export const pasteCopy = (host: ElementHost): boolean => addFrom(host, lastCopy, lastSize)

/** On a page of another size they may be too large. On their own one they may reach over its edges. */
function addFrom(host: ElementHost, elements: readonly SlideElement[], page: Size | undefined): boolean {
  const { w, h } = host.size
  const bounds = boundsOf(elements)
  const isForeign = !!page && (page.w !== w || page.h !== h)
  if (!isForeign || !bounds || (bounds.w <= w && bounds.h <= h)) return addCopies(host, elements)
  return insertElements(host, fitElements(elements, host.size))
}

function readElements(text: string): { elements: SlideElement[]; page: Size | undefined } {
  const payload = parseJson(text)
  if (!isObject(payload) || payload.v !== VERSION || payload.app !== 'slide' || !Array.isArray(payload.elements))
    return { elements: [], page: undefined }
  const { w, h } = isObject(payload.page) ? payload.page : {}
  return { elements: payload.elements.filter(isSlideElement), page: typeof w === 'number' && typeof h === 'number' ? { w, h } : undefined }
}

export async function addPictures(host: ElementHost, files: readonly File[], at?: { x: number; y: number }): Promise<void> {
  for (const [index, file] of files.entries()) {
    const source = await pictureInFile(file)
    const place = at && { x: at.x + 24 * index, y: at.y + 24 * index }
    if (source) await placePicture(host, source, file.name.replace(/\.\w+$/, ''), place)
    else host.tell(`${file.name} could not be read as a picture.`)
  }
}

/** For menus, which have no event of the clipboard: they go the way of the keys, so that other programs see the copy too. */
export function copyByMenu(host: Pick<ElementHost, 'focus'>, verb: 'copy' | 'cut'): boolean {
  host.focus()
  return document.execCommand(verb)
}

/** Where the system hands on words alone, they tell that nothing was copied since. */
function isLastCopy({ html, own, pictures, text }: ClipboardInput): boolean {
  if (!lastCopy.length || pictures.length || own?.cells || isDrawnCopy(own)) return false
  return text.replace(/\r\n/g, '\n') === wordsOf(lastCopy) && (text !== '' || html === '')
}
interface MenuPaste {
  /** An editor's own ways with what was read, and with its last copy. */
  take: (input: ClipboardInput) => void
  takeLast: () => void
}
export async function pasteByMenu(host: ElementHost, { take, takeLast }: Partial<MenuPaste> = {}): Promise<void> {
  const { pageId } = host
  const input = await readSystemClipboard()
  if (pageId !== host.pageId) return
  const { html, own, pictures, text } = input
  if (isLastCopy(input)) (takeLast ?? (() => pasteCopy(host)))()
  else if (!text && !html && !pictures.length && !own?.cells && !isDrawnCopy(own)) host.tell('Nothing to paste.')
  else (take ?? ((read: ClipboardInput) => pasteInput(host, read)))(input)
  host.focus()
}

/** Reads the event at once: its data is gone afterwards. */
export const pasteFrom = (host: ElementHost, data: DataTransfer): void => pasteInput(host, inputOf(data))

function pasteInput(host: ElementHost, input: ClipboardInput): void {
  const { elements, page } = readElements(input.elements ?? '')
  if (elements.length) {
    addFrom(host, elements, page)
    return
  }
  if (input.pictures.length && !input.text && !isDrawnCopy(input.own)) return void addPictures(host, input.pictures)
  void offerOf(input).then((offer) => (isEmptyOffer(offer) ? pasteCopy(host) : pasteOffer(offer, elementsTarget(host))))
}
