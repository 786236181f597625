// The commands of a design. They read the open design when they are asked, so that menus, strips and rail stay the same while it changes.

import { counted } from '../../../../shared/counted.ts'
import { applyBrand } from '../../../../shared/design/applyBrand.ts'
import { addMaster } from '../../../../shared/design/masters.ts'
import { addPage, deletePage, duplicatePage } from '../../../../shared/design/pageList.ts'
import { isTextFrame, linkFrames, storyIdOf, unlinkFrame } from '../../../../shared/design/threads.ts'
import type { DesignElement } from '../../../../shared/design/types.ts'
import { hasWords } from '../../../../shared/slides/text.ts'
import type { ShapeName } from '../../../../shared/slides/types.ts'
import { commandRegistry, type EditorCommand, verbCommand } from '../../editorKit/index.ts'
import {
  afterWriting,
  canStyleText,
  copyByMenu,
  elementCommands,
  insertChart,
  insertImage,
  insertTable,
  removeSelection,
} from '../../elements/index.ts'
import { openSnippetsFor } from '../../snippets/index.ts'
import { designAdditions } from './additions.ts'
import { duplicateSelection, pasteIntoDesign } from './clipboard.ts'
import { type DesignFile, saveDesignSnippet } from './files.ts'
import { insertPageNumberFrame, placeDesignElement, placeLogo, refreshLogo } from './place.ts'
import { selectOpen } from './reach.ts'
import type { DesignSession } from './session.ts'

export interface DesignCommandsInput {
  session: DesignSession
  exportFile: (file: DesignFile) => unknown
}

export function buildDesignCommands({ session, exportFile }: DesignCommandsInput): ReadonlyMap<string, EditorCommand> {
  const chosen = () => session.chosen as readonly DesignElement[]
  const { when, edit, some, command, shared } = elementCommands(session, {
    prefix: 'ds',
    page: 'the page',
    toAlign: 'Select two or more things.',
    toDistribute: 'Select three or more things.',
    toGroup: 'Select two or more things.',
    styled: [
      [() => canStyleText(session), 'Select a text frame first.'],
      [
        () => session.words.current !== null || chosen().some((element) => hasWords(element) && !storyIdOf(element)),
        'The text of a story looks as its paragraph styles say.',
      ],
    ],
  })
  const always = when()
  const change: DesignSession['changeDesign'] = (way, options) => {
    session.settle()
    return session.changeDesign(way, options)
  }

  const drawn = (id: string, label: string, icon: string, kind: 'text' | 'line' | ShapeName) =>
    command(id, label, 'Insert', icon, () => placeDesignElement(session, kind), { keywords: 'insert shape' })
  const panel = (id: string, label: string, icon: string, name: string) =>
    command(id, label, 'Layout', icon, () => session.state.panels.includes(name) || session.togglePanel(name), always)
  const masters = () => session.design.masters ?? []
  const storyFrame = () => chosen().find((element) => storyIdOf(element))

  const own: EditorCommand[] = [
    ...shared,
    verbCommand('ds-cut', 'cut', () => copyByMenu(session, 'cut'), { group: 'Edit', ...edit(some) }),
    verbCommand('ds-copy', 'copy', () => copyByMenu(session, 'copy'), { group: 'Edit', ...when(some) }),
    verbCommand('ds-paste', 'paste', () => pasteIntoDesign(session), { group: 'Edit', ...edit() }),
    verbCommand('ds-duplicate', 'duplicate', () => duplicateSelection(session), { group: 'Arrange', icon: 'file_copy', ...edit(some) }),
    verbCommand('ds-delete', 'delete', () => removeSelection(session), { group: 'Arrange', keywords: 'remove', ...edit(some) }),
    verbCommand('ds-select-all', 'selectAll', () => selectOpen(session), { group: 'Edit', ...always }),
    verbCommand('ds-save-snippet', 'saveAsSnippet', () => saveDesignSnippet(session), { group: 'Edit', ...when(some) }),

    drawn('insert-text', 'Text', 'title', 'text'),
    command('insert-image', 'Image', 'Insert', 'image', () => insertImage(session), { keywords: 'insert picture photo' }),
    command('insert-logo', 'Logo', 'Insert', 'badge', () => placeLogo(session), { keywords: 'brand insert' }),
    drawn('insert-rect', 'Rectangle', 'crop_square', 'rect'),
    drawn('insert-round-rect', 'Rounded rectangle', 'rounded_corner', 'roundRect'),
    drawn('insert-ellipse', 'Ellipse', 'circle', 'ellipse'),
    drawn('insert-triangle', 'Triangle', 'change_history', 'triangle'),
    drawn('insert-line', 'Line', 'horizontal_rule', 'line'),
    command('insert-table', 'Table', 'Insert', 'grid_on', () => insertTable(session), { keywords: 'insert rows columns' }),
    command('insert-chart', 'Chart', 'Insert', 'bar_chart', () => insertChart(session), { keywords: 'insert graph' }),
    command('insert-page-number', 'Page-number frame', 'Insert', 'tag', () => insertPageNumberFrame(session), { keywords: 'insert folio' }),
    verbCommand('ds-insert-snippet', 'insertSnippet', () => openSnippetsFor(session, () => session.focus()), {
      group: 'Insert',
      icon: 'bookmarks',
      ...edit(),
    }),
    verbCommand('ds-insert-widget', 'workWidgetFromDesk', () => session.openDialog('widget'), {
      group: 'Insert',
      icon: 'widgets',
      ...edit(),
    }),

    panel('layout', 'Margins, columns & layers…', 'grid_on', 'layout'),
    panel('styles', 'Paragraph styles…', 'format_paint', 'styles'),
    panel('swatches', 'Swatches & spot inks…', 'palette', 'swatches'),
    command(
      'guides',
      'Show layout guides',
      'Layout',
      'visibility',
      () => session.store.setState(({ showsGuides }) => ({ showsGuides: !showsGuides })),
      {
        barLabel: 'Layout guides',
        checked: () => session.state.showsGuides,
        ...always,
      },
    ),
    command(
      'facing',
      'Facing pages',
      'Layout',
      'auto_stories',
      () => change(({ facing, ...design }) => (facing ? design : { ...design, facing: true })),
      { checked: () => session.design.facing === true },
    ),
    command('new-master', 'New master page', 'Master pages', 'add', () => change(addMaster, { selected: new Set(), story: null })),
    command('edit-master', 'Edit master page', 'Master pages', 'edit', () => session.editMaster(masters()[0]?.id ?? null), {
      ...edit([() => masters().length > 0, 'Add a master page first.']),
    }),
    command('stop-master', 'Stop editing master', 'Master pages', 'done', () => session.editMaster(null), {
      ...edit([() => session.design.editingMasterId !== null, 'No master page is being edited.']),
    }),
    command('add-page', 'Add page', 'Pages', 'note_add', () => change(addPage, { selected: new Set(), story: null })),
    command('duplicate-page', 'Duplicate this page', 'Pages', 'file_copy', () =>
      change((design) => duplicatePage(design, design.activePage), { selected: new Set(), story: null }),
    ),
    command(
      'del-page',
      'Delete this page',
      'Pages',
      'delete',
      () => change((design) => deletePage(design, design.activePage), { selected: new Set() }),
      {
        ...edit([() => session.design.pages.length > 1, 'A design keeps at least one page.']),
      },
    ),
    command(
      'link-frames',
      'Link text frames into one story',
      'Story',
      'link',
      () => change((design) => linkFrames(design, session.selected, session.kit)),
      {
        keywords: 'thread flow columns',
        ...edit(
          [() => session.design.editingMasterId === null, 'Stories run through pages, not through masters.'],
          [() => chosen().filter(isTextFrame).length > 1, 'Select two or more text frames.'],
        ),
      },
    ),
    command(
      'unlink-frame',
      'Unlink frame from its story',
      'Story',
      'link_off',
      () => change((design) => unlinkFrame(design, storyFrame()?.id ?? '', session.kit)),
      {
        ...edit([() => !!storyFrame(), 'Select a frame in a story.']),
      },
    ),
    command('story-text', 'Edit the story as text…', 'Story', 'edit_note', () => session.showPane('story'), {
      ...when([() => Object.keys(session.design.stories ?? {}).length > 0, 'Paste a long text, or link two text frames first.']),
    }),

    command('brand', 'Brand kit…', 'Brand', 'badge', () => session.openDialog('brand'), { keywords: 'colours fonts logo' }),
    command('apply-brand', 'Apply the brand to this page', 'Brand', 'format_color_fill', () => {
      change((design) => applyBrand(design, session.kit))
      void refreshLogo(session)
    }),
    command('a11y', 'Check accessibility', 'Review', 'accessibility_new', () => checkAccessibility(session), {
      keywords: 'alt text',
      ...always,
    }),
    command('export-png', 'Download image (.png)', 'File', 'image', () => exportFile('png'), { shortLabel: 'Image (.png)', ...always }),
    command('export-pdf', 'Download PDF document (.pdf)', 'File', 'picture_as_pdf', () => exportFile('pdf'), {
      shortLabel: 'PDF document (.pdf)',
      ...always,
    }),
    command('print-pdf', 'Print PDF (bleed + crop marks)', 'File', 'print', () => exportFile('print'), {
      keywords: 'press trim',
      ...always,
    }),
    verbCommand('ds-shortcuts', 'keyboardShortcuts', () => session.openDialog('shortcuts'), { group: 'Help', icon: 'keyboard', ...always }),
  ]
  const more = designAdditions().flatMap(({ commands }) => commands?.(session) ?? [])
  return commandRegistry('buildDesignCommands', afterWriting(session, [...own, ...more]))
}

function checkAccessibility(session: DesignSession): void {
  const silent = session.design.elements.filter((element) => element.type === 'image' && !element.alt?.trim())
  if (!silent.length) {
    session.tell('Every image on this page has a description.')
    return
  }
  const images = counted(silent.length, 'image')
  session.select(silent.map(({ id }) => id))
  session.tell(`${images} missing alt text — add a description in the inspector for accessibility.`)
}
