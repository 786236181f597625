// The commands of a diagram. They read the open diagram when they are asked, so that the registry is made once and menus, strips and
// rail stay the same while the selection moves.

import type { MapSettings } from '../../../../shared/diagrams/types.ts'
import { commandRegistry, type EditorCommand, READ_ONLY_REASON, verbCommand } from '../../editorKit/index.ts'
import { openSnippetsFor } from '../../snippets/index.ts'
import { align, distribute, flip, layout, order, rotate, tidyConnections } from '../actions/arrange.ts'
import { importFile, importVisio, pasteFromClipboard, pickImage } from '../actions/interchange.ts'
import { addPage, setSettings } from '../actions/pages.ts'
import {
  addShape,
  copyStyle,
  deleteSelection,
  duplicate,
  editSelected,
  free,
  group,
  hasStyleClipboard,
  hideSelection,
  pasteStyle,
  selectAll,
  setEdges,
  showAllHidden,
  toggleLock,
  ungroup,
  zoomToSelection,
} from '../actions/shapes.ts'
import { saveSnippet } from '../actions/snippets.ts'
import { type TextStyle, textStyleOn, toggleTextStyle } from '../actions/textStyles.ts'
import { isMinimapShown } from './minimapShown.ts'
import type { DiagramSession } from './session.ts'

export const TABLE_SHAPE = 'table-3x3'
export const STICKY_SHAPE = 'sticky-yellow'

export interface DiagramCommandsInput {
  session: DiagramSession
  singlePage: boolean
}

type Condition = () => string | undefined
type Extra = Partial<Omit<EditorCommand, 'id' | 'label' | 'run' | 'enabled' | 'reason'>>

export function buildDiagramCommands({ session, singlePage }: DiagramCommandsInput): ReadonlyMap<string, EditorCommand> {
  const { readOnly, camera } = session
  const counts = () => ({ nodes: session.state.selection.nodes.size, edges: session.state.selection.edges.size })
  const chosen = () => {
    const { nodes, edges } = session.state.selection
    return [...session.page.nodes.filter(({ id }) => nodes.has(id)), ...session.page.edges.filter(({ id }) => edges.has(id))]
  }
  const always: Condition = () => undefined
  const shape: Condition = () => (counts().nodes ? undefined : 'Select a shape first.')
  const any: Condition = () => (counts().nodes || counts().edges ? undefined : 'Select a shape or line first.')
  const two: Condition = () => (counts().nodes > 1 ? undefined : 'Select two or more shapes.')
  const three: Condition = () => (counts().nodes > 2 ? undefined : 'Select three or more shapes.')
  /** What is locked stays as it is, so there has to be something else. */
  const loose =
    (why: Condition): Condition =>
    () => {
      const { nodes, edges } = session.state.selection
      return why() ?? (chosen().some(free(session.page, new Set([...nodes, ...edges]))) ? undefined : 'This is locked. Unlock it first.')
    }
  const isLocked = () => chosen().some(({ locked }) => locked)
  const isGrouped = () => chosen().some((item) => 'groupId' in item && item.groupId)

  const when = (why: Condition) => ({ enabled: () => why() === undefined, reason: why })
  const gate = (why: Condition = always) => when(() => (readOnly ? READ_ONLY_REASON : why()))
  const own = (
    id: string,
    label: string,
    icon: string,
    why: ReturnType<typeof when>,
    run: () => unknown,
    extra: Extra = {},
  ): EditorCommand => ({
    id: `dg-${id}`,
    label,
    ...(icon && { icon }),
    run,
    ...why,
    ...extra,
  })
  const byKeys = (...keys: string[]) => ({ keys: ['mod', ...keys] })
  const text = (style: TextStyle, key: string) =>
    own(
      style,
      `${style.charAt(0).toUpperCase()}${style.slice(1)}`,
      `format_${style === 'underline' ? 'underlined' : style}`,
      gate(loose(shape)),
      () => toggleTextStyle(session, style),
      {
        ...byKeys(key),
        checked: () => textStyleOn(session, style),
      },
    )
  const dialog = (id: string) => () => session.openDialog(id)
  /** Stored only while it differs from what is usual. */
  const setting = (id: string, field: keyof MapSettings, label: string, icon: string, usual: boolean, isGated: boolean) => {
    const isOn = () => (session.settings[field] as boolean | undefined) ?? usual
    const flip = () => setSettings(session, { [field]: isOn() === usual ? !usual : undefined })
    return own(id, label, icon, isGated ? gate() : when(always), flip, { checked: isOn })
  }
  const hasMinimap = () => isMinimapShown(session.settings, session.page.nodes.length)
  const tidy = () => session.tell(tidyConnections(session))

  return commandRegistry('buildDiagramCommands', [
    verbCommand('dg-cut', 'cut', () => document.execCommand('cut'), gate(loose(any))),
    verbCommand('dg-copy', 'copy', () => document.execCommand('copy'), when(any)),
    verbCommand('dg-paste', 'paste', () => pasteFromClipboard(session), gate()),
    verbCommand('dg-duplicate', 'duplicate', () => duplicate(session), gate(shape)),
    verbCommand('dg-save-snippet', 'saveAsSnippet', () => saveSnippet(session), when(shape)),
    verbCommand('dg-snippet', 'insertSnippet', () => openSnippetsFor(session, () => session.focus()), gate()),
    verbCommand('dg-delete', 'delete', () => deleteSelection(session), gate(loose(any))),
    verbCommand('dg-select-all', 'selectAll', () => selectAll(session), when(always)),
    verbCommand('dg-find', 'find', () => session.store.setState({ find: true }), { icon: 'search', ...when(always) }),
    verbCommand('dg-find-replace', 'findAndReplace', () => session.store.setState({ find: true }), { icon: 'find_replace', ...gate() }),
    verbCommand('dg-front', 'bringToFront', () => order(session, 'front'), gate(shape)),
    own('forward', 'Bring forward', 'arrow_upward', gate(shape), () => order(session, 'forward'), byKeys(']')),
    own('backward', 'Send backward', 'arrow_downward', gate(shape), () => order(session, 'backward'), byKeys('[')),
    verbCommand('dg-back', 'sendToBack', () => order(session, 'back'), gate(shape)),
    verbCommand('dg-group', 'group', () => group(session), gate(loose(two))),
    verbCommand(
      'dg-ungroup',
      'ungroup',
      () => ungroup(session),
      gate(() => (isGrouped() ? undefined : 'Select a grouped shape.')),
    ),
    {
      id: 'dg-lock',
      get label() {
        return isLocked() ? 'Unlock' : 'Lock'
      },
      get icon() {
        return isLocked() ? 'lock_open' : 'lock'
      },
      keys: ['shift', 'mod', 'l'],
      ...gate(any),
      checked: isLocked,
      run: () => toggleLock(session),
    },
    own('hide', 'Hide', 'visibility_off', gate(shape), () => hideSelection(session)),
    own('copy-style', 'Copy style', 'format_paint', when(shape), () => copyStyle(session), { keys: ['alt', 'mod', 'c'] }),
    own(
      'paste-style',
      'Paste style',
      'format_color_fill',
      gate(() => loose(shape)() ?? (hasStyleClipboard() ? undefined : 'Copy a style first.')),
      () => pasteStyle(session),
      { keys: ['alt', 'mod', 'v'] },
    ),
    text('bold', 'b'),
    text('italic', 'i'),
    text('underline', 'u'),
    own('fit', 'Fit page', 'fit_screen', when(always), () => session.view?.fit(), { keys: ['shift', '1'] }),
    own('zoom-selection', 'Zoom to selection', 'zoom_in_map', when(shape), () => zoomToSelection(session), { keys: ['shift', '2'] }),
    own('zoom-in', 'Zoom in', 'zoom_in', when(always), camera.zoomIn, byKeys('plus')),
    own('zoom-out', 'Zoom out', 'zoom_out', when(always), camera.zoomOut, byKeys('minus')),
    own('actual-size', 'Actual size', 'crop_free', when(always), () => camera.zoomTo(1), byKeys('0')),
    verbCommand('dg-undo', 'undo', session.undo, { icon: 'undo', ...gate(() => (session.state.canUndo ? undefined : 'Nothing to undo.')) }),
    verbCommand('dg-redo', 'redo', session.redo, { icon: 'redo', ...gate(() => (session.state.canRedo ? undefined : 'Nothing to redo.')) }),
    own(
      'edit-text',
      'Edit text',
      'edit',
      gate(() => (counts().nodes === 1 || (!counts().nodes && counts().edges === 1) ? undefined : 'Select one shape.')),
      () => editSelected(session),
      { keys: ['enter'] },
    ),
    own('insert-shape', 'Shape', 'category', gate(), () => addShape(session, 'process')),
    own('insert-text', 'Text', 'title', gate(), () => session.store.setState({ tool: 'text' }), { keys: ['t'] }),
    own('insert-table', 'Table', 'table', gate(), () => addShape(session, TABLE_SHAPE)),
    own('insert-sticky', 'Sticky note', 'sticky_note_2', gate(), () => addShape(session, STICKY_SHAPE, { edit: true })),
    own('insert-swimlane', 'Swimlane', 'view_column', gate(), () => addShape(session, 'lane')),
    own('insert-image', 'Image…', 'image', gate(), () => pickImage(session)),
    own('insert-from-table', 'From an Ombrix table…', 'table_chart', gate(), dialog('data')),
    own('insert-widget', 'Work widget from a desk…', 'widgets', gate(), dialog('data-widgets')),
    own('insert-template', 'Template…', 'dashboard', gate(), dialog('templates')),
    own('insert-mermaid', 'Mermaid…', 'code', gate(), dialog('mermaid')),
    own('ai-diagram', 'AI diagram…', 'auto_awesome', gate(), () => session.store.setState({ pane: 'ai' })),
    ...(singlePage ? [] : [own('new-page', 'New page', 'note_add', gate(), () => addPage(session))]),
    own('import-drawio', 'draw.io or diagrams.net file…', 'draw', gate(), () => importFile(session, 'drawio')),
    own('import-vsdx', 'Visio (.vsdx)…', 'schema', gate(), () => importVisio(session, singlePage)),
    own('import-json', 'OmbrixDiagrams JSON…', 'data_object', gate(), () => importFile(session, 'json')),
    setting('grid', 'grid', 'Grid', 'grid_on', true, false),
    setting('snap', 'snap', 'Snap to grid', 'grid_goldenratio', true, true),
    setting('guides', 'guides', 'Smart guides', 'straighten', true, true),
    setting('line-jumps', 'lineJumps', 'Line jumps', 'u_turn_right', false, true),
    own('minimap', 'Minimap', 'map', when(always), () => setSettings(session, { minimap: !hasMinimap() }), { checked: hasMinimap }),
    own(
      'show-hidden',
      'Show all hidden',
      'visibility',
      gate(() => (session.page.nodes.some(({ hidden }) => hidden) ? undefined : 'Nothing on this page is hidden.')),
      () => showAllHidden(session),
    ),
    own('align', 'Align', 'align_horizontal_left', gate(loose(two)), () => align(session, 'left')),
    own('distribute', 'Distribute', 'horizontal_distribute', gate(loose(three)), () => distribute(session, 'h')),
    own('rotate-right', 'Rotate 90° right', '', gate(loose(shape)), () => rotate(session, 90)),
    own('rotate-left', 'Rotate 90° left', '', gate(loose(shape)), () => rotate(session, -90)),
    own('flip-h', 'Flip horizontally', '', gate(loose(shape)), () => flip(session, 'x')),
    own('flip-v', 'Flip vertically', '', gate(loose(shape)), () => flip(session, 'y')),
    own('tidy', 'Tidy connections', 'cleaning_services', gate(), tidy),
    own('tidy-selected', 'Tidy these connections', 'cleaning_services', gate(two), tidy),
    own('auto-layout', 'Auto layout', 'account_tree', gate(), () => layout(session, 'layered', 'TB')),
    own('route', 'Route', 'turn_right', gate(), () => setEdges(session, { routing: 'orthogonal', waypoints: undefined })),
    verbCommand('dg-shortcuts', 'keyboardShortcuts', dialog('shortcuts'), { icon: 'keyboard', ...when(always) }),
  ])
}
