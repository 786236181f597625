// Everything the user can do in a document, once: menus, strips, rail, palette and the list of shortcuts are made from it.
import type { ChainedCommands, Editor } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import { NodeSelection, Selection } from '@tiptap/pm/state'
import type { CommandId } from '../../../shared/commands.ts'
import { commandRegistry, type EditorCommand, readOnlyGate, verbCommand } from '../editorKit/index.ts'
import { leaveWord } from '../lib/richText/besideWords.ts'
import { redoDepth, undoDepth } from './steps.ts'
import { clearFormatting } from './textStyle.ts'

export type DocDialog = 'wordcount' | 'a11y'

export interface DocActions {
  find: () => void
  findReplace: () => void
  saveSnippet: () => void
  insertImage: () => void
  insertLink: () => void
  insertSnippet: () => void
  insertWidget: () => void
  insertDoc: () => void
  outline: () => void
  comments: () => void
  focusMode: () => void
  setPortrait: () => void
  setLandscape: () => void
  draftAi: () => void
  rewriteAi: () => void
  importDocx: () => void
  exportDocx: () => void
  exportPdf: () => void
  exportHtml: () => void
  shortcuts: () => void
  paste: () => void
  dialog: (name: DocDialog) => void
  setPageView: (on: boolean) => void
}

export interface WriteCommandsProps {
  editor: Editor
  readOnly: boolean
  pageView: boolean
  actions: DocActions
}

type Details = Partial<EditorCommand>

export function buildWriteCommands({ editor, readOnly, pageView, actions }: WriteCommandsProps): ReadonlyMap<string, EditorCommand> {
  const gate = readOnlyGate(readOnly)
  const edit = (run: (chain: ChainedCommands) => ChainedCommands) => () => run(editor.chain().focus()).run()
  /** What is inserted goes behind chosen words or pictures, never in their place. */
  const behind = (run: () => unknown) => () => {
    const { selection, tr } = editor.state
    const { $to, empty } = selection
    const isBlock = selection instanceof NodeSelection && !$to.parent.inlineContent
    if (!empty) editor.view.dispatch(tr.setSelection(isBlock ? new GapCursor($to) : Selection.near($to, -1)))
    return run()
  }
  /** Cut and copy belong to the page, which asks what has the focus. */
  const page = (name: 'cut' | 'copy') => () => {
    editor.view.focus()
    document.execCommand(name)
  }

  const list: EditorCommand[] = []
  const add = (group: string, id: string, label: string, icon: string, run: () => unknown, more: Details = {}) =>
    list.push({ id: `doc-${id}`, label, group, icon, run, ...more })
  const verb = (group: string, id: string, name: CommandId, run: () => unknown, more: Details = {}) =>
    list.push(verbCommand(`doc-${id}`, name, run, { group, ...more }))
  const active = (name: string | Record<string, unknown>, attributes?: Record<string, unknown>) => ({
    ...gate,
    checked: () => (typeof name === 'string' ? editor.isActive(name, attributes) : editor.isActive(name)),
  })
  const steps = (depth: typeof undoDepth, reason: string) =>
    readOnlyGate(readOnly, { enabled: () => depth(editor.state) > 0, reason: () => (depth(editor.state) > 0 ? undefined : reason) })

  const undo = edit((chain) => chain.undo())
  const redo = edit((chain) => chain.redo())
  verb('Edit', 'undo', 'undo', undo, { icon: 'undo', ...steps(undoDepth, 'Nothing to undo.') })
  verb('Edit', 'redo', 'redo', redo, { icon: 'redo', ...steps(redoDepth, 'Nothing to redo.') })
  verb('Edit', 'cut', 'cut', page('cut'), gate)
  verb('Edit', 'copy', 'copy', page('copy'))
  verb('Edit', 'paste', 'paste', actions.paste, gate)
  verb(
    'Edit',
    'select-all',
    'selectAll',
    edit((chain) => chain.selectAll()),
  )
  verb('Edit', 'find', 'find', actions.find, { icon: 'search', keywords: 'search' })
  verb('Edit', 'find-replace', 'findAndReplace', actions.findReplace, {
    ...gate,
    icon: 'find_replace',
    keywords: 'search replace substitute',
  })
  verb('Insert', 'save-snippet', 'saveAsSnippet', actions.saveSnippet, {
    barLabel: 'Save as snippet…',
    keywords: 'reuse template component library',
  })

  const mark = (id: string, label: string, icon: string, name: string, run: () => unknown, more: Details = {}) =>
    add('Format', id, label, icon, run, { ...active(name), ...more })
  mark(
    'bold',
    'Bold',
    'format_bold',
    'bold',
    edit((chain) => chain.toggleBold()),
    { keys: ['mod', 'b'], keywords: 'strong' },
  )
  mark(
    'italic',
    'Italic',
    'format_italic',
    'italic',
    edit((chain) => chain.toggleItalic()),
    { keys: ['mod', 'i'], keywords: 'emphasis' },
  )
  mark(
    'underline',
    'Underline',
    'format_underlined',
    'underline',
    edit((chain) => chain.toggleUnderline()),
    { keys: ['mod', 'u'] },
  )
  mark(
    'strike',
    'Strikethrough',
    'strikethrough_s',
    'strike',
    edit((chain) => chain.toggleStrike()),
    { keywords: 'cross out' },
  )
  mark(
    'code',
    'Inline code',
    'code',
    'code',
    edit((chain) => chain.toggleCode()),
    { keywords: 'monospace' },
  )
  mark(
    'highlight',
    'Highlight',
    'ink_highlighter',
    'highlight',
    edit((chain) => chain.toggleHighlight()),
    { keywords: 'mark' },
  )
  verb('Format', 'clear-format', 'clearFormatting', edit(clearFormatting), {
    ...gate,
    keywords: 'remove strip reset marks',
  })

  const style = (id: string, label: string, icon: string, state: Details, run: () => unknown, keywords: string) =>
    add('Style', id, label, icon, run, { ...state, keywords })
  const paragraph = edit((chain) => chain.clearNodes().setParagraph())
  style('paragraph', 'Normal text', 'notes', active('paragraph'), paragraph, 'body normal paragraph')
  for (const level of [1, 2, 3] as const) {
    const run = edit((chain) => chain.toggleHeading({ level }))
    style(`h${level}`, `Heading ${level}`, 'title', active('heading', { level }), run, level === 1 ? 'title big' : 'subheading')
  }
  const bullets = edit((chain) => chain.toggleBulletList())
  style('bullets', 'Bulleted list', 'format_list_bulleted', active('bulletList'), bullets, 'unordered bullets')
  style(
    'numbers',
    'Numbered list',
    'format_list_numbered',
    active('orderedList'),
    edit((chain) => chain.toggleOrderedList()),
    'ordered',
  )
  style(
    'checklist',
    'Checklist',
    'checklist',
    active('taskList'),
    edit((chain) => chain.toggleTaskList()),
    'task todo',
  )
  style(
    'quote',
    'Quote block',
    'format_quote',
    active('blockquote'),
    edit((chain) => chain.toggleBlockquote()),
    'blockquote',
  )
  style(
    'codeblock',
    'Code block',
    'data_object',
    active('codeBlock'),
    edit((chain) => chain.toggleCodeBlock()),
    'snippet syntax',
  )

  const align = (value: string, label: string, shortLabel: string, keywords?: string) => {
    const state = { ...gate, checked: () => editor.isActive({ textAlign: value }) || (value === 'left' && isLeft(editor)) }
    const run = edit((chain) => chain.setTextAlign(value))
    add('Align', `align-${value}`, label, `format_align_${value}`, run, { ...state, shortLabel, ...(keywords && { keywords }) })
  }
  align('left', 'Align left', 'Left')
  align('center', 'Align centre', 'Centre', 'center')
  align('right', 'Align right', 'Right')
  align('justify', 'Justify', 'Justify')

  const insert = (id: string, label: string, shortLabel: string | undefined, icon: string, run: () => unknown, keywords: string) =>
    add('Insert', id, label, icon, run, { ...gate, keywords, ...(shortLabel && { shortLabel }) })
  const table = edit((chain) => chain.command(leaveWord).insertTable({ rows: 3, cols: 3, withHeaderRow: true }))
  const contents = edit((chain) => chain.insertTableOfContents())
  const footnote = () => {
    // Its own field opens only for whoever is in the text.
    editor.view.focus()
    edit((chain) => chain.insertFootnote())()
  }
  insert('insert-image', 'Insert image', 'Image', 'image', behind(actions.insertImage), 'picture photo')
  insert('insert-table', 'Insert table', 'Table', 'grid_on', behind(table), 'grid')
  insert('insert-toc', 'Insert table of contents', 'Table of contents', 'toc', behind(contents), 'toc outline contents')
  insert('insert-footnote', 'Insert footnote', 'Footnote', 'superscript', footnote, 'note reference citation')
  insert('insert-link', 'Insert link', 'Link', 'link', actions.insertLink, 'url hyperlink')
  insert(
    'divider',
    'Insert horizontal line',
    'Horizontal line',
    'horizontal_rule',
    behind(edit((chain) => chain.command(leaveWord).setHorizontalRule())),
    'horizontal rule separator divider',
  )
  verb('Insert', 'insert-snippet', 'insertSnippet', behind(actions.insertSnippet), {
    ...gate,
    barLabel: 'Saved snippet…',
    keywords: 'saved reusable component template',
  })
  verb('Insert', 'insert-widget', 'workWidgetFromDesk', behind(actions.insertWidget), {
    ...gate,
    icon: 'widgets',
    keywords: 'embed desk canvas',
  })
  insert('insert-doc', 'Insert office file', undefined, 'description', behind(actions.insertDoc), 'embed document sheet slides ombrioffice')

  const view = (id: string, label: string, icon: string, run: () => unknown, keywords: string, more: Details = {}) =>
    add('View', id, label, icon, run, { keywords, ...more })
  const setPageView = (on: boolean) => () => actions.setPageView(on)
  view('page-paged', 'Page view', 'description', setPageView(true), 'print layout paper', { checked: () => pageView })
  view('page-continuous', 'Continuous view', 'notes', setPageView(false), 'scroll flowing', { checked: () => !pageView })
  view('pageview', 'Toggle page view', 'description', setPageView(!pageView), 'page continuous print layout paper')
  view('outline', 'Show outline', 'format_list_bulleted', actions.outline, 'navigation headings map toggle')
  view('comments', 'Show comments', 'comment', actions.comments, 'notes replies threads')
  view('focus', 'Focus mode', 'fullscreen', actions.focusMode, 'zen distraction free writing')
  view('portrait', 'Page orientation: portrait', 'crop_portrait', actions.setPortrait, 'orientation vertical tall', gate)
  view('landscape', 'Page orientation: landscape', 'crop_landscape', actions.setLandscape, 'orientation horizontal wide', gate)

  add('Tools', 'wordcount', 'Word count', 'tag', () => actions.dialog('wordcount'), { keywords: 'words characters length' })
  add('Tools', 'a11y', 'Check accessibility', 'accessibility_new', () => actions.dialog('a11y'), {
    keywords: 'a11y contrast alt text headings',
  })
  add('AI', 'ai-draft', 'Draft with AI', 'auto_awesome', actions.draftAi, { ...gate, keywords: 'generate write' })
  add('AI', 'ai-rewrite', 'Rewrite selection with AI', 'auto_awesome', actions.rewriteAi, { ...gate, keywords: 'improve tone' })

  add('File', 'import-docx', 'Import Word (.docx)', 'upload_file', behind(actions.importDocx), { ...gate, keywords: 'open word' })
  const save = (id: string, label: string, shortLabel: string, icon: string, run: () => unknown, keywords: string) =>
    add('File', id, label, icon, run, { shortLabel, keywords })
  const { exportDocx, exportPdf, exportHtml } = actions
  save('export-docx', 'Download Word (.docx)…', 'Microsoft Word (.docx)', 'description', exportDocx, 'save export word docx')
  save('export-pdf', 'Download PDF…', 'PDF document (.pdf)', 'picture_as_pdf', exportPdf, 'save export pdf')
  save('export-html', 'Download web page (.html)…', 'Web page (.html)', 'html', exportHtml, 'save export html web page')
  verb('Help', 'shortcuts', 'keyboardShortcuts', actions.shortcuts, { icon: 'keyboard' })
  return commandRegistry('buildWriteCommands', list)
}

function isLeft(editor: Editor): boolean {
  const { textAlign } = { ...editor.getAttributes('heading'), ...editor.getAttributes('paragraph'), ...editor.getAttributes('image') }
  return !textAlign
}
