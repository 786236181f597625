// How the drawing is looked at.
import { selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import { writeStored } from '../../lib/storeKit/stored.ts'
import { availabilityOf, type DrawCommand, type DrawMenu, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { HIDES_ARTBOARDS } from '../core/state.ts'
import { goToArtboard, neighbourArtboardId, showAllArtboards } from './artboards.ts'

export const menus: readonly DrawMenu[] = [{ path: 'view', label: 'View', order: 50 }]

export const ZOOM_PRESETS = [0.1, 0.25, 0.5, 0.75, 1, 1.5, 2, 4, 8, 16] as const
const SAME = 1e-6

const stepIn = (editor: DrawEditor) => ZOOM_PRESETS.find((preset) => preset > editor.get().zoom + SAME)
const stepOut = (editor: DrawEditor) => ZOOM_PRESETS.findLast((preset) => preset < editor.get().zoom - SAME)
const severalArtboards = availabilityOf(guardWhen((editor) => editor.doc().artboards.length > 1, 'There is only one artboard.'))

function goToNeighbour(editor: DrawEditor, step: 1 | -1): void {
  const id = neighbourArtboardId(editor.doc(), step)
  if (id !== undefined) goToArtboard(editor, id)
}

export const commands: readonly DrawCommand[] = [
  {
    id: 'view.zoomIn',
    label: 'Zoom in',
    icon: 'add',
    menu: { path: 'view', order: 0 },
    ...availabilityOf(guardWhen((editor) => stepIn(editor) !== undefined, 'This is as near as it gets.')),
    run: (editor) => editor.viewport.zoomTo(stepIn(editor) ?? editor.get().zoom),
  },
  {
    id: 'view.zoomOut',
    label: 'Zoom out',
    icon: 'remove',
    menu: { path: 'view', order: 1 },
    ...availabilityOf(guardWhen((editor) => stepOut(editor) !== undefined, 'This is as far as it gets.')),
    run: (editor) => editor.viewport.zoomTo(stepOut(editor) ?? editor.get().zoom),
  },
  {
    id: 'view.zoomTo',
    label: 'Zoom to',
    run: (editor, zoom) => typeof zoom === 'number' && editor.viewport.zoomTo(zoom),
  },
  {
    id: 'view.fit',
    label: 'Fit artboard in window',
    icon: 'fit_screen',
    menu: { path: 'view', order: 100 },
    run: (editor) => editor.viewport.fit(),
  },
  {
    id: 'view.fitAll',
    label: 'Fit All in Window',
    icon: 'zoom_out_map',
    menu: { path: 'view', order: 101 },
    run: showAllArtboards,
  },
  {
    id: 'view.fitSelection',
    label: 'Fit selection in window',
    icon: 'center_focus_strong',
    menu: { path: 'view', order: 102 },
    ...availabilityOf(guardWhen((editor) => editor.get().selection.length > 0, 'Select something to look at it.')),
    run(editor) {
      const box = selectionBounds(editor.doc(), editor.get().selection)
      if (box) editor.viewport.fitBox(box)
    },
  },
  {
    id: 'view.actualSize',
    label: 'Actual size',
    icon: 'crop_free',
    menu: { path: 'view', order: 103 },
    run: (editor) => editor.viewport.zoomTo(1),
  },
  {
    id: 'view.nextArtboard',
    label: 'Next Artboard',
    icon: 'chevron_right',
    menu: { path: 'view', order: 150 },
    ...severalArtboards,
    run: (editor) => goToNeighbour(editor, 1),
  },
  {
    id: 'view.previousArtboard',
    label: 'Previous Artboard',
    icon: 'chevron_left',
    menu: { path: 'view', order: 151 },
    ...severalArtboards,
    run: (editor) => goToNeighbour(editor, -1),
  },
  {
    id: 'view.grid',
    label: 'Show grid',
    icon: 'grid_on',
    menu: { path: 'view', order: 200 },
    checked: (editor) => editor.get().showGrid,
    run: (editor) => editor.set(({ showGrid }) => ({ showGrid: !showGrid })),
  },
  {
    id: 'view.artboards',
    label: 'Show artboard edges',
    icon: 'select_all',
    menu: { path: 'view', order: 202 },
    checked: (editor) => !editor.get().hidesArtboards,
    run(editor) {
      const hidesArtboards = !editor.get().hidesArtboards
      editor.set({ hidesArtboards })
      writeStored(HIDES_ARTBOARDS, hidesArtboards)
    },
  },
  {
    id: 'view.snap',
    label: 'Snap to edges and centres',
    icon: 'align_horizontal_center',
    menu: { path: 'view', order: 201 },
    checked: (editor) => editor.get().snapOn,
    run: (editor) => editor.set(({ snapOn }) => ({ snapOn: !snapOn })),
  },
]
