// Puts entries of Files onto a desk as widgets, all of them one step to undo.

import { fileKindOf } from '../../../../shared/fileKinds.ts'
import type { FileRef } from '../../../../shared/interchange/fileDrag.ts'
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget, WidgetDraft } from '../../../../shared/records/widget.ts'
import { chooseNewWidgetSpot, defaultSizeOfKind, spotInRow, stepClear } from '../../lib/deskGeometry/newWidget.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToChoose } from '../../lib/prompt/prompts.ts'
import { stepOfAdding } from '../../lib/stores/addedWidgets.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { messageOf } from '../store/browser.ts'
import { decideFileDrop } from './decide.ts'
import { settlePersonalFiles } from './personal.ts'

const FALLBACK = { file: [360, 280], drive: [300, 260], gallery: [420, 320] } as const
const GONE = 'That work widget file no longer exists.'

export interface Placement {
  created: Widget[]
  notice: string | null
  cancelled: boolean
}
export interface PlacementOptions {
  taskId: string
  /** Where the pointer let go, on the canvas; without it a free place near what the user sees. */
  at?: Spot
}

export const isPictureRef = ({ kind, mimeType, ext }: FileRef): boolean => kind === 'file' && fileKindOf(mimeType, ext) === 'image'

function sizeOf(kind: string) {
  const [width, height] = Object.hasOwn(FALLBACK, kind) ? FALLBACK[kind as keyof typeof FALLBACK] : [520, 400]
  return defaultSizeOfKind(kind) ?? { width, height }
}

async function askAboutPictures(count: number): Promise<'single' | 'gallery' | null> {
  return askToChoose({
    title: `Add ${count} pictures`,
    body: 'Place them as separate pictures, or together as one gallery?',
    choices: [
      { value: 'single', label: 'Individual images', hint: `${count} picture work widgets, one for each.` },
      { value: 'gallery', label: 'One gallery', hint: 'One gallery work widget holding all of them.' },
    ],
  })
}

export async function addEntriesFromFiles(given: readonly FileRef[], { taskId, at }: PlacementOptions): Promise<Placement> {
  const done: Placement = { created: [], notice: null, cancelled: false }
  const refs = await settlePersonalFiles(given, taskId)
  if (!refs) return { ...done, cancelled: true }
  if (!refs.length) return done
  const pictures = refs.filter(isPictureRef)
  const way = pictures.length > 1 ? await askAboutPictures(pictures.length) : 'single'
  if (!way) return { ...done, cancelled: true }
  const gathered = way === 'gallery' ? pictures : []
  const single = refs.filter((ref) => !gathered.includes(ref))

  const told: string[] = []
  const { createOptional } = useWidgetStore.getState()
  let start = at
  const spotFor = (kind: string) => {
    const size = sizeOf(kind)
    start ??= (({ x, y }) => ({ x: x + size.width / 2, y: y + 20 }))(chooseNewWidgetSpot(size.width, size.height, kind))
    const first = { x: Math.round(start.x - size.width / 2), y: Math.round(start.y - 20) }
    return { ...spotInRow(first, done.created.length, size), ...size }
  }
  const create = async (draft: Pick<WidgetDraft, 'kind' | 'title' | 'content'>) => {
    const widget = await createOptional({ taskId, ...draft, ...spotFor(draft.kind) })
    if (!widget) throw new Error('This desk is no longer open.')
    return widget
  }
  const placeOne = async (ref: FileRef): Promise<Widget | null> => {
    const { route, widgetKind = 'file', notice, warning } = decideFileDrop(ref, { to: 'desk' })
    if (warning) told.push(warning)
    if (notice) told.push(notice)
    if (route === 'refuse') return null
    const { entryId, docId = '', name } = ref
    if (route !== 'linked-instance') return create({ kind: widgetKind, title: name, content: route === 'office-widget' ? docId : entryId })
    const { load, place } = useWidgetFileStore.getState()
    const file = await load(docId)
    if (!file || file.trashed) told.push(GONE)
    return file && !file.trashed ? place(docId, taskId, spotFor(file.kind)) : null
  }

  const { beginBatch, endBatch, record } = useUndoStore.getState()
  beginBatch()
  const keep = (widget: Widget) => {
    if (done.created.push(widget) > 1) stepClear(widget)
    record(stepOfAdding(widget, 'Add from Files', false))
  }
  try {
    if (gathered.length) {
      const fileIds = gathered.map(({ entryId }) => entryId)
      keep(await create({ kind: 'gallery', title: '', content: JSON.stringify({ fileIds }) }))
    }
    for (const ref of single) {
      try {
        const widget = await placeOne(ref)
        if (widget) keep(widget)
      } catch (error) {
        told.push(`“${ref.name}” was not added: ${messageOf(error)}`)
      }
    }
  } catch (error) {
    told.push(`The gallery was not added: ${messageOf(error)}`)
  } finally {
    endBatch(done.created.length === 1 ? 'Add from Files' : `Add ${done.created.length} items from Files`)
  }
  showPlaced(done.created)
  if (!told.length) return done
  done.notice = told.slice(0, 3).join(' ') + (told.length > 3 ? ` ${told.length - 3} more were not added.` : '')
  showNotice({ text: done.notice, icon: 'info' }, 10_000)
  return done
}

function showPlaced(widgets: readonly Widget[]) {
  const [first] = widgets
  const { deskId, setActive, setSelection, bumpLayoutVersion } = useWidgetStore.getState()
  if (!first || first.taskId !== deskId) return
  setActive(first.id)
  if (widgets.length > 1) setSelection(widgets.map(({ id }) => id))
  bumpLayoutVersion()
}
