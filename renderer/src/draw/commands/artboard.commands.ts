// Making, changing and arranging the artboards of a drawing.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import type { DrawArtboard, DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { isNumber } from '../../../../shared/draw/doc/values.ts'
import {
  type ArtboardLayout,
  addArtboard,
  artboardById,
  artworkBounds,
  convertRectanglesToArtboards,
  deleteArtboards,
  duplicateArtboard,
  fitArtboardToBox,
  hasArtwork,
  isConvertible,
  moveArtboardInList,
  newArtboardBox,
  patchArtboard,
  type ResizeAnchor,
  rearrangeArtboards,
  renameArtboard,
} from '../../../../shared/draw/ops/artboards.ts'
import { selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { copyWithFreshIds } from '../../../../shared/draw/ops/tree.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { availabilityOf, type DrawCommand, type DrawCommandGuard, type DrawMenu, firstReason, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { openPanel, togglePanel } from '../shell/railItems.ts'
import { changeArtboardWithPaint, resizeArtboardWithPaint } from './artboardPaint.ts'
import {
  artboardEditBlocker,
  ensureArtboardsEditable,
  goToArtboard,
  movesArtWithArtboard,
  setMovesArt,
  showAllArtboards,
  targetArtboard,
} from './artboards.ts'
import { chosenPlaces } from './selectionChanges.ts'

const PATH = 'object/Artboards'
export const menus: readonly DrawMenu[] = [{ path: PATH, label: 'Artboards', icon: 'dashboard_customize', order: 900 }]

const NO_ARTWORK = 'There is no artwork to fit the artboard to.'
const NO_SELECTION = 'Select the artwork to fit the artboard to.'
const newArtboardId = (): string => drawId('artboard')

const canEdit: DrawCommandGuard = (editor) => artboardEditBlocker(editor.get())
const hasSeveral = (reason: string) => guardWhen((editor) => editor.doc().artboards.length > 1, reason)

function changing(guard: DrawCommandGuard | undefined, run: (editor: DrawEditor, argument: unknown) => unknown) {
  return {
    ...availabilityOf(guard ? firstReason(canEdit, guard) : canEdit),
    run(editor: DrawEditor, argument?: unknown) {
      if (ensureArtboardsEditable(editor)) return run(editor, argument)
      return undefined
    },
  }
}
const openDialog = (editor: DrawEditor, id: string, props = {}) => editor.set({ dialog: { id, props } })
const fitTo = (editor: DrawEditor, id: string, box: ReturnType<typeof artworkBounds>, none: string, label: string) =>
  box ? changeArtboardWithPaint(editor, id, (doc) => fitArtboardToBox(doc, id, box), label) : editor.status(none)

function duplicate(editor: DrawEditor, argument: unknown): void {
  const doc = editor.doc()
  const source = targetArtboard(editor, argument)
  const id = newArtboardId()
  const way = { dx: newArtboardBox(doc).x - source.x, dy: 0 }
  const made = duplicateArtboard(doc, source.id, id, way, { withArt: movesArtWithArtboard(editor.get()), copyNode: copyWithFreshIds })
  editor.history.commit(made.doc, 'Duplicate Artboard')
  goToArtboard(editor, id)
}
function rename(editor: DrawEditor, argument: unknown) {
  const { id } = targetArtboard(editor, argument)
  const name = isObject(argument) ? argument.name : undefined
  if (typeof name !== 'string') return openDialog(editor, 'artboard-options', { id, focus: 'name' })
  if (name.trim()) editor.history.commit(renameArtboard(editor.doc(), id, name), 'Rename Artboard')
  else editor.status('An artboard needs a name.')
}
function convert(editor: DrawEditor) {
  const { selection } = editor.get()
  const { created, doc, removed } = convertRectanglesToArtboards(editor.doc(), selection, newArtboardId)
  if (!created.length) return editor.status('Select one or more rectangles to convert to artboards.')
  editor.history.commit(doc, created.length > 1 ? 'Convert to Artboards' : 'Convert to Artboard')
  editor.select(selection.filter((id) => !removed.includes(id)))
  const names = created.map((id) => artboardById(doc, id)?.name).join(', ')
  editor.status(created.length > 1 ? `Made ${created.length} artboards: ${names}.` : `Made artboard: ${names}.`)
}

const LAYOUTS: readonly unknown[] = ['row', 'column', 'grid-by-row', 'grid-by-column']
function rearrange(editor: DrawEditor, argument: unknown) {
  if (!isObject(argument) || !LAYOUTS.includes(argument.layout)) return openDialog(editor, 'artboard-rearrange')
  editor.history.commit(rearrangeArtboards(editor.doc(), argument as unknown as ArtboardLayout), 'Rearrange Artboards')
  showAllArtboards(editor)
}

function readPatch(raw: Record<string, unknown>): Partial<DrawArtboard> {
  const sizes = (['x', 'y', 'w', 'h'] as const).filter((field) => isNumber(raw[field]))
  return {
    ...Object.fromEntries(sizes.map((field) => [field, raw[field]])),
    ...(typeof raw.name === 'string' && raw.name.trim() && { name: raw.name.trim() }),
    ...('presetId' in raw && { presetId: typeof raw.presetId === 'string' ? raw.presetId : undefined }),
    ...(isObject(raw.background) && { background: raw.background as unknown as DrawArtboard['background'] }),
  }
}
const ANCHORS: readonly unknown[] = ['nw', 'n', 'ne', 'w', 'c', 'e', 'sw', 's', 'se']

export const commands: readonly DrawCommand[] = [
  {
    id: 'artboard.new',
    label: 'New Artboard',
    icon: 'add_box',
    menu: { path: PATH, order: 0 },
    ...changing(undefined, (editor) => {
      const id = newArtboardId()
      editor.history.commit(addArtboard(editor.doc(), id, newArtboardBox(editor.doc())), 'New Artboard')
      goToArtboard(editor, id)
    }),
  },
  {
    id: 'artboard.duplicate',
    label: 'Duplicate Artboard',
    icon: 'library_add',
    menu: { path: PATH, order: 1 },
    ...changing(undefined, duplicate),
  },
  {
    id: 'artboard.delete',
    label: 'Delete Artboard',
    icon: 'delete',
    menu: { path: PATH, order: 2 },
    ...changing(hasSeveral('A drawing keeps at least one artboard.'), (editor, argument) => {
      if (editor.doc().artboards.length < 2) return editor.status('A drawing keeps at least one artboard.')
      const { id, name } = targetArtboard(editor, argument)
      editor.history.commit(deleteArtboards(editor.doc(), [id]), 'Delete Artboard')
      editor.status(`Deleted ${name}. Its artwork is still in the drawing.`)
    }),
  },
  { id: 'artboard.rename', label: 'Rename…', icon: 'edit', menu: { path: PATH, order: 3 }, ...changing(undefined, rename) },
  {
    id: 'artboard.options',
    label: 'Artboard Options…',
    icon: 'tune',
    menu: { path: PATH, order: 4 },
    ...changing(undefined, (editor, argument) => openDialog(editor, 'artboard-options', { id: targetArtboard(editor, argument).id })),
  },
  {
    id: 'artboard.size',
    label: 'Artboard Size…',
    icon: 'aspect_ratio',
    menu: { path: PATH, order: 5 },
    ...changing(undefined, (editor) => openDialog(editor, 'artboard-size')),
  },
  {
    id: 'document.resize',
    label: 'Resize artboard',
    ...changing(undefined, (editor, argument) => {
      const { anchor, h, w } = isObject(argument) ? argument : {}
      if (isNumber(w) && isNumber(h))
        return resizeArtboardWithPaint(editor, w, h, ANCHORS.includes(anchor) ? (anchor as ResizeAnchor) : 'nw')
      return undefined
    }),
  },
  {
    id: 'artboard.patch',
    label: 'Change artboard',
    ...changing(undefined, (editor, argument) => {
      const { id, label, patch } = isObject(argument) ? argument : {}
      if (!isObject(patch) || typeof id !== 'string' || !artboardById(editor.doc(), id)) return undefined
      const change = (doc: DrawDocV2) => patchArtboard(doc, id, readPatch(patch))
      return changeArtboardWithPaint(editor, id, change, typeof label === 'string' ? label : 'Artboard Options')
    }),
  },
  {
    id: 'artboard.fitToArtwork',
    label: 'Fit to Artwork Bounds',
    icon: 'fit_screen',
    menu: { path: PATH, order: 100 },
    ...changing(
      guardWhen((editor) => hasArtwork(editor.doc()), NO_ARTWORK),
      (editor, argument) =>
        fitTo(editor, targetArtboard(editor, argument).id, artworkBounds(editor.doc()), NO_ARTWORK, 'Fit Artboard to Artwork'),
    ),
  },
  {
    id: 'artboard.fitToSelection',
    label: 'Fit to Selected Art',
    icon: 'crop_free',
    menu: { path: PATH, order: 101 },
    ...changing(
      guardWhen((editor) => editor.get().selection.length > 0, NO_SELECTION),
      (editor, argument) => {
        const box = selectionBounds(editor.doc(), editor.get().selection)
        return fitTo(editor, targetArtboard(editor, argument).id, box, NO_SELECTION, 'Fit Artboard to Selected Art')
      },
    ),
  },
  {
    id: 'artboard.convert',
    label: 'Convert to Artboards',
    icon: 'transform',
    menu: { path: PATH, order: 102 },
    explainsWhenDisabled: true,
    ...changing(
      guardWhen((editor) => chosenPlaces(editor).some(isConvertible), 'Select one or more rectangles.'),
      convert,
    ),
  },
  {
    id: 'artboard.rearrange',
    label: 'Rearrange All Artboards…',
    icon: 'grid_view',
    menu: { path: PATH, order: 200 },
    ...changing(hasSeveral('There is only one artboard.'), rearrange),
  },
  {
    id: 'artboard.reorder',
    label: 'Move artboard in the list',
    ...changing(undefined, (editor, argument) => {
      const { id, index } = isObject(argument) ? argument : {}
      if (typeof id === 'string' && isNumber(index)) editor.history.commit(moveArtboardInList(editor.doc(), id, index), 'Reorder Artboards')
    }),
  },
  {
    id: 'artboard.activate',
    label: 'Go to artboard',
    run(editor, argument) {
      const id = isObject(argument) ? argument.id : argument
      if (typeof id === 'string') goToArtboard(editor, id)
    },
  },
  {
    id: 'artboard.toggleMoveArt',
    label: 'Move/Copy Artwork with Artboard',
    icon: 'drive_file_move',
    checked: (editor) => movesArtWithArtboard(editor.get()),
    run: (editor) => setMovesArt(editor, !movesArtWithArtboard(editor.get())),
  },
  {
    id: 'window.artboards',
    label: 'Artboards',
    icon: 'dashboard',
    menu: { path: 'window', order: 11 },
    checked: (editor) => editor.get().openPanels.includes('artboards'),
    run: (editor, open) => (open === true ? openPanel(editor, 'artboards') : togglePanel(editor, 'artboards')),
  },
]
