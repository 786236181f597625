// The commands of a deck. They read the open deck when they are asked, so that menus, strips and rail stay the same while it changes.
import type { AlignKind, Order } from '../../../../shared/slides/arrange.ts'
import type { ShapeName } from '../../../../shared/slides/types.ts'
import { commandRegistry, type EditorCommand, READ_ONLY_REASON, verbCommand } from '../../editorKit/index.ts'
import {
  addCopies,
  align,
  centre,
  copySelection,
  distribute,
  group,
  hasCopy,
  hasMark,
  insertChart,
  insertDrawn,
  insertImage,
  insertTable,
  NO_SELECTION,
  pasteCopy,
  removeSelection,
  reorder,
  selectAll,
  toggleMark,
  ungroup,
} from '../../elements/index.ts'
import { openSnippetsFor } from '../../snippets/index.ts'
import type { SlidesSession } from './session.ts'
import { deleteSlide, duplicateSlide, moveSlide } from './slideList.ts'
import { saveSnippet } from './snippets.ts'

type Extra = Partial<Omit<EditorCommand, 'id' | 'label' | 'run'>>
type Condition = readonly [holds: () => boolean, why: string]

export interface SlideCommandsInput {
  session: SlidesSession
  exportFile: (format: 'pptx' | 'pdf') => unknown
  importPptx: () => unknown
  more?: readonly EditorCommand[]
}

export function buildSlideCommands({ session, exportFile, importPptx, more = [] }: SlideCommandsInput): ReadonlyMap<string, EditorCommand> {
  const { readOnly } = session
  const count = () => session.state.selected.size
  /** Why it is off now, if it is. */
  const when = (...conditions: readonly Condition[]) => ({
    enabled: () => conditions.every(([holds]) => holds()),
    reason: () => conditions.find(([holds]) => !holds())?.[1],
  })
  const writable: Condition = [() => !readOnly, READ_ONLY_REASON]
  const selected = (least: number, why: string): Condition => [() => count() >= least, why]
  const some = selected(1, NO_SELECTION)
  const edit = (...conditions: readonly Condition[]) => when(writable, ...conditions)

  const command = (id: string, label: string, groupName: string, icon: string, run: () => unknown, extra: Extra = {}): EditorCommand => ({
    id: `sl-${id}`,
    label,
    group: groupName,
    icon,
    run,
    ...edit(),
    ...extra,
  })
  const always = when()
  const arranged = (id: string, label: string, icon: string, where: Order, keywords = 'z order') =>
    command(id, label, 'Arrange', icon, () => reorder(session, where), { keywords, ...edit(some) })
  const aligned = (id: string, label: string, icon: string, kind: AlignKind, keywords?: string) =>
    command(id, label, 'Align', icon, () => align(session, kind), {
      ...(keywords && { keywords }),
      ...edit(selected(2, 'Select two or more to align.')),
    })
  const spread = (id: string, label: string, icon: string, axis: 'h' | 'v') =>
    command(id, label, 'Align', icon, () => distribute(session, axis), {
      keywords: 'space even',
      ...edit(selected(3, 'Select three or more to distribute.')),
    })
  const marked = (mark: 'bold' | 'italic' | 'underline', label: string, key: string) =>
    command(mark, label, 'Text', `format_${mark === 'underline' ? 'underlined' : mark}`, () => toggleMark(session, mark), {
      keys: ['mod', key],
      checked: () => hasMark(session.chosen, mark),
      ...edit([() => session.chosen.some(({ type }) => type === 'text'), 'Select a text first.']),
    })
  const shape = (id: string, label: string, icon: string, name: ShapeName, keywords: string) =>
    command(id, label, 'Insert', icon, () => insertDrawn(session, name), { keywords })
  const duplicate = () => {
    session.settle()
    addCopies(session, session.chosen)
  }
  const slides: Condition = [() => !session.singleSlide, 'Not in a single-slide snippet']
  const several: Condition = [() => session.state.deck.slides.length > 1, 'A deck keeps at least one slide.']

  const own: EditorCommand[] = [
    verbCommand('sl-undo', 'undo', session.undo, {
      group: 'Edit',
      icon: 'undo',
      ...edit([() => session.state.canUndo, 'Nothing to undo.']),
    }),
    verbCommand('sl-redo', 'redo', session.redo, {
      group: 'Edit',
      icon: 'redo',
      ...edit([() => session.state.canRedo, 'Nothing to redo.']),
    }),
    verbCommand('sl-cut', 'cut', () => copySelection(session) && removeSelection(session), { group: 'Edit', ...edit(some) }),
    verbCommand('sl-copy', 'copy', () => copySelection(session), { group: 'Edit', ...when(some) }),
    verbCommand('sl-paste', 'paste', () => pasteCopy(session), { group: 'Edit', ...edit([hasCopy, 'Nothing to paste.']) }),
    verbCommand('sl-select-all', 'selectAll', () => selectAll(session), { group: 'Edit', ...always }),
    verbCommand('sl-find', 'find', () => session.store.setState({ find: { replace: false } }), {
      group: 'Edit',
      icon: 'search',
      keywords: 'search',
      ...always,
    }),
    verbCommand('sl-find-replace', 'findAndReplace', () => session.store.setState({ find: { replace: true } }), {
      group: 'Edit',
      icon: 'find_replace',
      keywords: 'search replace',
      ...edit(),
    }),

    verbCommand('sl-dup', 'duplicate', duplicate, { group: 'Arrange', ...edit(some) }),
    verbCommand('sl-del', 'delete', () => removeSelection(session), { group: 'Arrange', keywords: 'remove', ...edit(some) }),
    verbCommand('sl-group', 'group', () => group(session), {
      group: 'Arrange',
      icon: 'group_work',
      keywords: 'combine link',
      ...edit(selected(2, 'Select two or more to group.')),
    }),
    verbCommand('sl-ungroup', 'ungroup', () => ungroup(session), {
      group: 'Arrange',
      icon: 'category',
      keywords: 'split separate',
      ...edit([() => session.chosen.some(({ groupId }) => groupId), 'Select a group to ungroup.']),
    }),
    verbCommand('sl-front', 'bringToFront', () => reorder(session, 'front'), { group: 'Arrange', keywords: 'z order top', ...edit(some) }),
    arranged('forward', 'Bring forward', 'arrow_upward', 'forward'),
    arranged('backward', 'Send backward', 'arrow_downward', 'back'),
    verbCommand('sl-back', 'sendToBack', () => reorder(session, 'backmost'), {
      group: 'Arrange',
      keywords: 'z order bottom',
      ...edit(some),
    }),
    command('ch', 'Centre on slide horizontally', 'Arrange', 'align_horizontal_center', () => centre(session, 'h'), {
      keywords: 'align center middle slide',
      ...edit(some),
    }),
    command('cv', 'Centre on slide vertically', 'Arrange', 'align_vertical_center', () => centre(session, 'v'), {
      keywords: 'align center middle slide',
      ...edit(some),
    }),

    aligned('al', 'Align left edges', 'align_horizontal_left', 'left'),
    aligned('acx', 'Align horizontal centres', 'align_horizontal_center', 'centerX', 'center middle'),
    aligned('ar', 'Align right edges', 'align_horizontal_right', 'right'),
    aligned('at', 'Align top edges', 'align_vertical_top', 'top'),
    aligned('amy', 'Align vertical centres', 'align_vertical_center', 'middleY', 'middle center'),
    aligned('ab', 'Align bottom edges', 'align_vertical_bottom', 'bottom'),
    spread('dh', 'Distribute horizontally', 'horizontal_distribute', 'h'),
    spread('dv', 'Distribute vertically', 'vertical_distribute', 'v'),

    marked('bold', 'Bold', 'b'),
    marked('italic', 'Italic', 'i'),
    marked('underline', 'Underline', 'u'),

    command('text', 'Text box', 'Insert', 'title', () => insertDrawn(session, 'text'), { keywords: 'insert type words' }),
    shape('shape', 'Rectangle', 'crop_square', 'rect', 'insert shape box'),
    shape('round-rect', 'Rounded rectangle', 'rounded_corner', 'roundRect', 'insert shape box'),
    shape('ellipse', 'Ellipse', 'circle', 'ellipse', 'insert shape oval circle'),
    shape('triangle', 'Triangle', 'change_history', 'triangle', 'insert shape'),
    command('image', 'Image', 'Insert', 'image', () => insertImage(session), { keywords: 'insert picture photo' }),
    command('line', 'Line', 'Insert', 'horizontal_rule', () => insertDrawn(session, 'line'), { keywords: 'insert arrow connector' }),
    command('table', 'Table', 'Insert', 'grid_on', () => insertTable(session), { keywords: 'insert grid rows columns cells' }),
    command('chart', 'Chart', 'Insert', 'bar_chart', () => insertChart(session), { keywords: 'insert graph plot data sheet' }),
    verbCommand('sl-save-snippet', 'saveAsSnippet', () => saveSnippet(session), {
      group: 'Edit',
      keywords: 'saved reuse library keep',
      ...when(some),
    }),
    verbCommand('sl-snippet', 'insertSnippet', () => openSnippetsFor(session, () => session.focus()), {
      group: 'Insert',
      keywords: 'saved reuse library',
      ...edit(),
    }),
    verbCommand('sl-widget', 'workWidgetFromDesk', () => session.openDialog('widget'), {
      group: 'Insert',
      icon: 'widgets',
      keywords: 'insert embed desk canvas',
      ...edit(),
    }),

    command('new', 'New slide', 'Slide', 'add_to_photos', () => session.openDialog('templates'), {
      keywords: 'add template',
      ...edit(slides),
    }),
    command('dup-slide', 'Duplicate slide', 'Slide', 'file_copy', () => duplicateSlide(session), edit(slides)),
    command('del-slide', 'Delete slide', 'Slide', 'delete', () => deleteSlide(session), edit(slides, several)),
    command('up', 'Move slide up', 'Slide', 'arrow_upward', () => moveSlide(session, session.state.index, session.state.index - 1), {
      ...edit(slides, [() => session.state.index > 0, 'This is the first slide.']),
    }),
    command('down', 'Move slide down', 'Slide', 'arrow_downward', () => moveSlide(session, session.state.index, session.state.index + 1), {
      ...edit(slides, [() => session.state.index < session.state.deck.slides.length - 1, 'This is the last slide.']),
    }),
    command('present', 'Present', 'Slide', 'play_arrow', () => session.store.setState({ isPresenting: true }), {
      keywords: 'slideshow play deck',
      ...always,
    }),
    command('a11y', 'Check accessibility', 'Review', 'accessibility_new', () => session.openDialog('accessibility'), {
      keywords: 'contrast alt text',
      ...always,
    }),
    ...(session.singleSlide
      ? []
      : [command('import', 'Import PowerPoint (.pptx)…', 'File', 'upload_file', importPptx, { keywords: 'open pptx' })]),
    command('export-pptx', 'Download PowerPoint (.pptx)', 'File', 'slideshow', () => exportFile('pptx'), {
      shortLabel: 'PowerPoint (.pptx)',
      keywords: 'export save pptx',
      ...always,
    }),
    command('export-pdf', 'Download PDF document (.pdf)', 'File', 'picture_as_pdf', () => exportFile('pdf'), {
      shortLabel: 'PDF document (.pdf)',
      keywords: 'export save pdf',
      ...always,
    }),
    command('ai', 'AI: generate or redesign slides', 'AI', 'auto_awesome', () => session.openDialog('ai'), {
      keywords: 'design make beautiful',
      ...always,
    }),
    verbCommand('sl-shortcuts', 'keyboardShortcuts', () => session.openDialog('shortcuts'), { group: 'Help', icon: 'keyboard', ...always }),
  ]
  return commandRegistry('buildSlideCommands', [...own, ...more])
}
