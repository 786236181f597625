// The system's clipboard for menus, which have no event to read from. The core sees what the page's own reading leaves out: our private
// forms, and pictures of other programs.
import { CELLS_TYPE } from '../../../../shared/interchange/cells/block.ts'
import { api } from '../api/index.ts'
import type { ClipboardInput } from './clipboardForms.ts'
import { WIDGETS_TYPE } from './copiedWidgets.ts'
import { DESIGN_TYPE, DIAGRAM_TYPE, ELEMENTS_TYPE } from './ownTypes.ts'
import { parseDataUrl } from './storePictures.ts'

const EMPTY: ClipboardInput = { text: '', html: '', pictures: [] }

async function readInPage(): Promise<ClipboardInput> {
  const found = { text: '', html: '', pictures: [] as File[] }
  try {
    for (const item of await navigator.clipboard.read()) {
      for (const type of item.types) {
        const blob = await item.getType(type)
        if (type === 'text/plain') found.text = await blob.text()
        else if (type === 'text/html') found.html = await blob.text()
        else if (type.startsWith('image/')) found.pictures.push(new File([blob], 'Picture', { type }))
      }
    }
  } catch {
    found.text ||= await navigator.clipboard.readText().catch(() => '')
  }
  return found
}

export async function readSystemClipboard(): Promise<ClipboardInput> {
  const read = await api.snippets.readClipboard().catch(() => null)
  const { text = '', html = '', svg, image, custom = {}, drawNative } = read ?? {}
  if (!text && !html && !svg && !image && !drawNative && !Object.keys(custom).length) return readInPage()
  const data = image && parseDataUrl(image.dataUrl)
  const pictures = data ? [new File([data.bytes as BlobPart], 'Picture', { type: data.mime })] : []
  return {
    ...EMPTY,
    text: text || svg || '',
    html,
    pictures,
    elements: custom[ELEMENTS_TYPE] ?? '',
    own: {
      ...(drawNative && { drawing: drawNative }),
      ...(custom[ELEMENTS_TYPE] && { elements: custom[ELEMENTS_TYPE] }),
      ...(custom[DESIGN_TYPE] && { design: custom[DESIGN_TYPE] }),
      ...(custom[DIAGRAM_TYPE] && { diagram: custom[DIAGRAM_TYPE] }),
      ...(custom[CELLS_TYPE] && { cells: custom[CELLS_TYPE] }),
      ...(custom[WIDGETS_TYPE] && { widgets: custom[WIDGETS_TYPE] }),
    },
  }
}
