// A Markdown note: formatted while it is written, stored as Markdown text.
import { useCallback, useEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { join } from '../../lib/kit/join.ts'
import { editorMarkup } from '../../lib/richText/pastedMarkdown.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { useAutoHeight } from '../../lib/widgetFrame/useAutoHeight.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { BarButton, FormatBar } from './editor/FormatBar.tsx'
import { useEditorInsertTarget } from './editor/insertIntoEditor.ts'
import { SlashMenu } from './editor/SlashMenu.tsx'
import { TextArea } from './editor/TextArea.tsx'
import { useTextEditor } from './editor/useTextEditor.ts'
import { exportMarkdownWidget } from './exportMarkdown.ts'
import { type ExportFormat, offerExport } from './exports.ts'
import { markdownForm } from './markdownForm.ts'
import styles from './text.module.css'

const mod = api.platform === 'darwin' ? '⌘' : 'Ctrl+'
const PLACEHOLDER = `Type or paste markdown. ${mod}B bold · ${mod}I italic · type "# " for a heading · "- " for a list · "[ ] " for a task · paste a |---| table`
const STATUS_TIME = 2600

const MarkdownWidget = (props: WidgetBodyProps) => <MarkdownText key={props.widget.id} {...props} />
export default MarkdownWidget

function MarkdownText({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const slash = useRef<((event: KeyboardEvent) => boolean) | null>(null)
  const { editor } = useTextEditor(widget, markdownForm, {
    editable,
    breaks: false,
    fixedColumns: true,
    placeholder: PLACEHOLDER,
    label: widget.title || 'Markdown note',
    onKey: (event) => slash.current?.(event) ?? false,
  })
  const scroller = useRef<HTMLElement | null>(null)
  const insertTarget = useEditorInsertTarget(editor)
  useAutoHeight(widget, scroller, { disabled: inline })
  const [status, setStatus] = useState('')
  useEffect(() => {
    if (!status || status === 'Exporting…') return
    const timer = setTimeout(() => setStatus(''), STATUS_TIME)
    return () => clearTimeout(timer)
  }, [status])

  const { id, title } = widget
  const exportAs = useCallback(
    async (format: ExportFormat) => {
      setStatus('Exporting…')
      setStatus(await exportMarkdownWidget(format, { title, markdown: editor.getMarkdown(), markup: editorMarkup(editor) }))
    },
    [editor, title],
  )
  // The header has no room for its buttons in a narrow note.
  useEffect(() => (editable ? offerExport(id, exportAs) : undefined), [id, editable, exportAs])
  const tools = (
    <>
      {status && (
        <span className={styles.status} role="status">
          {status}
        </span>
      )}
      <FormatBar editor={editor} always={inline}>
        <BarButton icon="html" label="Export as HTML" onClick={() => exportAs('html')} />
        <BarButton icon="picture_as_pdf" label="Export as PDF" onClick={() => exportAs('pdf')} />
      </FormatBar>
    </>
  )
  return (
    <WidgetBodyFrame
      widget={widget}
      inline={inline}
      insertTarget={insertTarget}
      aside={editable && !inline && tools}
      className={join(styles.read, styles.column)}
    >
      {inline && editable && <div className={styles.tools}>{tools}</div>}
      <TextArea editor={editor} scroller={scroller} />
      {editable && <SlashMenu editor={editor} keys={slash} />}
    </WidgetBodyFrame>
  )
}
