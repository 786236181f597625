// The commands of a deck. They read the open deck when they are asked, so that menus, strips and rail stay the same while it changes.
import type { ShapeName } from '../../../../shared/slides/types.ts'
import { commandRegistry, type EditorCommand, verbCommand } from '../../editorKit/index.ts'
import {
  addCopies,
  afterWriting,
  type Condition,
  canStyleText,
  copyByMenu,
  elementCommands,
  insertChart,
  insertDrawn,
  insertImage,
  insertTable,
  pasteByMenu,
  removeSelection,
  selectAll,
} from '../../elements/index.ts'
import { openSnippetsFor } from '../../snippets/index.ts'
import type { SlidesSession } from './session.ts'
import { deleteSlide, duplicateSlide, moveSlide } from './slideList.ts'
import { saveSnippet } from './snippets.ts'

export interface SlideCommandsInput {
  session: SlidesSession
  exportFile: (format: 'pptx' | 'pdf') => unknown
  importPptx: () => unknown
  more?: readonly EditorCommand[]
}

export function buildSlideCommands({ session, exportFile, importPptx, more = [] }: SlideCommandsInput): ReadonlyMap<string, EditorCommand> {
  const { when, edit, some, command, shared } = elementCommands(session, {
    prefix: 'sl',
    page: 'slide',
    toAlign: 'Select two or more to align.',
    toDistribute: 'Select three or more to distribute.',
    toGroup: 'Select two or more to group.',
    styled: [[() => canStyleText(session), 'Select a text first.']],
  })
  const always = when()
  const shape = (id: string, label: string, icon: string, name: ShapeName, keywords: string) =>
    command(id, label, 'Insert', icon, () => insertDrawn(session, name), { keywords })
  const duplicate = () => {
    session.settle()
    addCopies(session, session.chosen)
  }
  const slides: Condition = [() => !session.singleSlide, 'Not in a single-slide snippet']
  const several: Condition = [() => session.state.deck.slides.length > 1, 'A deck keeps at least one slide.']

  const own: EditorCommand[] = [
    ...shared,
    verbCommand('sl-cut', 'cut', () => copyByMenu(session, 'cut'), { group: 'Edit', ...edit(some) }),
    verbCommand('sl-copy', 'copy', () => copyByMenu(session, 'copy'), { group: 'Edit', ...when(some) }),
    verbCommand('sl-paste', 'paste', () => pasteByMenu(session), { group: 'Edit', ...edit() }),
    verbCommand('sl-select-all', 'selectAll', () => selectAll(session), { group: 'Edit', ...always }),
    verbCommand('sl-dup', 'duplicate', duplicate, { group: 'Arrange', ...edit(some) }),
    verbCommand('sl-del', 'delete', () => removeSelection(session), { group: 'Arrange', keywords: 'remove', ...edit(some) }),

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
  return commandRegistry('buildSlideCommands', afterWriting(session, [...own, ...more]))
}
