// A page: formatted text, written by hand or, while it is a living page, by the assistant from what lies on the desk.
import { useEffect, useRef } from 'react'
import { join } from '../../lib/kit/join.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { useAutoHeight } from '../../lib/widgetFrame/useAutoHeight.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { FormatBar } from './editor/FormatBar.tsx'
import { useEditorInsertTarget } from './editor/insertIntoEditor.ts'
import { SlashMenu } from './editor/SlashMenu.tsx'
import { TextArea } from './editor/TextArea.tsx'
import { useTextEditor } from './editor/useTextEditor.ts'
import { LivingPageHeader } from './living/LivingPageHeader.tsx'
import { useLivingPage } from './living/useLivingPage.ts'
import { pageForm } from './pageForm.ts'
import styles from './text.module.css'

const PageWidget = (props: WidgetBodyProps) => <Page key={props.widget.id} {...props} />
export default PageWidget

function Page({ widget, inline }: WidgetBodyProps) {
  const presentation = usePresentation()
  const living = useLivingPage(widget)
  const editable = presentation.editable && !living.isLiving
  const slash = useRef<((event: KeyboardEvent) => boolean) | null>(null)
  const { editor, draft } = useTextEditor(widget, pageForm, {
    editable,
    // A living page can be made one to write in, and has to know how by then.
    interactive: presentation.editable,
    placeholder: 'Write something, or paste anything.',
    label: widget.title || 'Page',
    onKey: (event) => slash.current?.(event) ?? false,
  })
  // What was typed before the page became a living one is saved before it is written anew.
  useEffect(() => {
    if (living.isLiving) void draft.flush()
  }, [living.isLiving, draft])
  const scroller = useRef<HTMLElement | null>(null)
  const insertTarget = useEditorInsertTarget(editor)
  useAutoHeight(widget, scroller, { disabled: inline })
  return (
    <WidgetBodyFrame
      widget={widget}
      inline={inline}
      insertTarget={insertTarget}
      aside={editable && !inline && <FormatBar editor={editor} />}
      className={join(styles.read, styles.column)}
    >
      {inline && editable && (
        <div className={styles.tools}>
          <FormatBar editor={editor} always />
        </div>
      )}
      {presentation.editable && (living.isLiving || living.isAsking) && <LivingPageHeader {...living.header} />}
      <TextArea editor={editor} scroller={scroller} />
      {editable && <SlashMenu editor={editor} keys={slash} />}
    </WidgetBodyFrame>
  )
}
