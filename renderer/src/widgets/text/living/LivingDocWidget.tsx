// A text that the assistant keeps up to date from the other widgets of the desk.
import { useEffect, useRef, useState } from 'react'
import { contentToPlainText } from '../../../../../shared/contentText/plainText.ts'
import { AiRouteNote } from '../../../aiRuntime/index.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import { EmptyState } from '../../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { join } from '../../../lib/kit/join.ts'
import { useKeptWords } from '../../../lib/kit/keptWords.ts'
import type { WidgetBodyProps } from '../../../lib/widgetBodies.ts'
import { usePresentation } from '../../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { focusFresh } from '../../kit/focusFresh.ts'
import { TextArea } from '../editor/TextArea.tsx'
import { useTextEditor } from '../editor/useTextEditor.ts'
import { pageForm } from '../pageForm.ts'
import styles from '../text.module.css'
import { LivingError } from './LivingPageHeader.tsx'
import living from './living.module.css'
import { QueryField } from './QueryField.tsx'
import { useLiving } from './useLiving.ts'

const LivingDocWidget = (props: WidgetBodyProps) => <LivingDoc key={props.widget.id} {...props} />
export default LivingDocWidget

function LivingDoc({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const { livingQuery, livingPaused } = widget
  const doc = useLiving(widget)
  const [brief, setBrief, forgetBrief] = useKeptWords(`brief ${widget.id}`, '')
  const [edited, setEdited] = useState<string | null>(null)
  const { editor } = useTextEditor(widget, pageForm, {
    editable: false,
    interactive: true,
    placeholder: 'This doc fills itself from the other work widgets on this desk.',
    label: widget.title || 'Living doc',
  })
  const field = useRef<HTMLInputElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it is put on the desk
  useEffect(() => focusFresh(widget, field.current), [])
  const start = () => void doc.setQuery(brief, { livingPaused: false }).then(forgetBrief)

  // Written under a brief that is no longer known: the text is there to be read all the same.
  const hasText = contentToPlainText(widget.content).trim() !== ''
  if (!livingQuery && !hasText) {
    return (
      <WidgetBodyFrame widget={widget} inline={inline}>
        <EmptyState icon="auto_awesome" title="A doc that writes itself">
          Tell it what to track. It reads the other work widgets on this desk and keeps a living summary, refreshing as things change.
        </EmptyState>
        {editable && (
          <form
            className={living.start}
            data-no-drag
            onSubmit={(event) => {
              event.preventDefault()
              start()
            }}
          >
            <input
              ref={field}
              className="zv-field"
              value={brief}
              placeholder="e.g. a running summary of everything on this desk"
              aria-label="What to track"
              onChange={(event) => setBrief(event.target.value)}
            />
            <Button type="submit" tone="primary" disabled={!brief.trim()}>
              Start living doc
            </Button>
          </form>
        )}
      </WidgetBodyFrame>
    )
  }
  return (
    <WidgetBodyFrame widget={widget} inline={inline} className={join(styles.read, styles.column)}>
      {editable && (
        <div className={living.head} data-no-drag>
          <div className={living.line}>
            {edited === null ? (
              <button
                type="button"
                className={living.query}
                data-tip="Edit what this doc tracks"
                onClick={() => setEdited(livingQuery ?? '')}
              >
                {livingQuery ?? 'Tell it what to track'}
              </button>
            ) : (
              <QueryField
                value={edited}
                placeholder="What to track"
                onChange={setEdited}
                onCommit={() => {
                  setEdited(null)
                  void doc.setQuery(edited)
                }}
                onCancel={() => setEdited(null)}
              />
            )}
            {livingQuery && (
              <>
                {livingPaused && <span className={living.status}>paused</span>}
                <IconButton
                  small
                  icon={livingPaused ? 'play_arrow' : 'pause'}
                  label={livingPaused ? 'Resume auto-updates' : 'Pause auto-updates'}
                  onClick={() => void doc.togglePause()}
                />
                <IconButton
                  small
                  icon={doc.busy ? 'hourglass_top' : 'refresh'}
                  label="Regenerate now"
                  disabled={doc.busy}
                  className={doc.busy ? living.busy : undefined}
                  onClick={() => void doc.regenerate()}
                />
              </>
            )}
          </div>
          <AiRouteNote feature="summaries" />
          <LivingError text={doc.error} />
        </div>
      )}
      <TextArea editor={editor} />
    </WidgetBodyFrame>
  )
}
