// What is copied from a document, as other programs read it: footnotes the way word processors write them, since their words would be lost
// otherwise, tasks with a sign, tables with lines, and pictures as they are shown. Pasted here again, `officeMarkup.ts` reads them back.
import { Extension } from '@tiptap/core'
import { DOMSerializer, type Fragment } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'

function inRow(content: HTMLElement): HTMLElement {
  const [row, cell] = [content.ownerDocument.createElement('tr'), content.ownerDocument.createElement('td')]
  cell.append(content)
  row.append(cell)
  return row
}

export function writeOfficeMarkup(copied: DocumentFragment): void {
  for (const table of copied.querySelectorAll('table')) {
    for (const [name, value] of Object.entries({ border: '1', cellspacing: '0', cellpadding: '5' })) table.setAttribute(name, value)
  }
  // Other programs leave boxes out, and nobody would see what is done.
  for (const task of copied.querySelectorAll<HTMLElement>('li[data-type="taskItem"]')) {
    task.querySelector(':scope > label')?.remove()
    const sign = task.ownerDocument.createElement('span')
    sign.dataset.taskSign = ''
    sign.textContent = task.dataset.checked === 'true' ? '☑ ' : '☐ '
    task.querySelector('p')?.prepend(sign)
  }
  // Rows get a table around them, in which nothing else can stand.
  const isRows = copied.firstElementChild?.matches('tr') ?? false
  for (const [index, mark] of [...copied.querySelectorAll<HTMLElement>('sup[data-footnote]')].entries()) {
    const document = mark.ownerDocument
    const [name, number] = [`sdfootnote${index + 1}`, `[${index + 1}]`]
    const linkTo = (own: string, other: string, kind: string) => {
      const link = document.createElement('a')
      for (const [key, value] of Object.entries({ class: kind, name: own, href: `#${other}` })) link.setAttribute(key, value)
      return link
    }
    const there = linkTo(`${name}anc`, `${name}sym`, 'sdfootnoteanc')
    const raised = document.createElement('sup')
    raised.textContent = number
    there.append(raised)
    const back = linkTo(`${name}sym`, `${name}anc`, 'sdfootnotesym')
    back.textContent = number
    const [note, words] = [document.createElement('div'), document.createElement('p')]
    note.id = name
    words.append(back, ` ${mark.dataset.footnote ?? ''}`)
    note.append(words)
    if (isRows) copied.append(inRow(note))
    else copied.append(note)
    mark.replaceWith(there)
  }
}

/** Clipboards leave longer texts out altogether: what is beyond goes without its pictures. */
const MOST_PICTURE_TEXT = 3_000_000
const WIDEST = 1600
/** Larger ones would take long to write, and much room. */
const MOST_EXACT_DOTS = 400_000

function drawnAddress(shown: HTMLImageElement): string | undefined {
  const width = Math.min(shown.naturalWidth, WIDEST, Math.max(1, shown.width) * 2)
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height: Math.round((width * shown.naturalHeight) / shown.naturalWidth) })
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.drawImage(shown, 0, 0, canvas.width, canvas.height)
  if (canvas.width * canvas.height <= MOST_EXACT_DOTS) return canvas.toDataURL()
  context.globalCompositeOperation = 'destination-over'
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.9)
}

/** No other program can load a stored picture by its address. */
function takePicturesAlong(copied: DocumentFragment, text: HTMLElement): void {
  let left = MOST_PICTURE_TEXT
  for (const picture of copied.querySelectorAll<HTMLImageElement>('img[data-src]')) {
    const shown = [...text.querySelectorAll('img')].find((one) => one.dataset.src === picture.dataset.src && one.naturalWidth)
    let address: string | undefined
    try {
      address = shown && drawnAddress(shown)
    } catch {
      // Some drawings may not be read back. The words are copied all the same.
    }
    if (!address) continue
    if (address.length > left) return
    left -= address.length
    picture.setAttribute('src', address)
  }
}

class CopySerializer extends DOMSerializer {
  text: () => HTMLElement = () => document.body

  override serializeFragment(content: Fragment, options?: { document?: Document }, into?: HTMLElement | DocumentFragment) {
    const made = super.serializeFragment(content, options, into)
    // Those with a place to go are the inner ones.
    if (into) return made
    writeOfficeMarkup(made as DocumentFragment)
    takePicturesAlong(made as DocumentFragment, this.text())
    return made
  }
}

export const copiedMarkup = Extension.create({
  name: 'copiedMarkup',
  addProseMirrorPlugins() {
    const { editor } = this
    const { schema } = editor
    const serializer = new CopySerializer(DOMSerializer.nodesFromSchema(schema), DOMSerializer.marksFromSchema(schema))
    serializer.text = () => editor.view.dom
    return [new Plugin({ key: new PluginKey('copiedMarkup'), props: { clipboardSerializer: serializer } })]
  },
})
