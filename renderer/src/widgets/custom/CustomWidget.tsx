// A small tool that was made from the user's own words.
import { type KeyboardEvent, useEffect, useMemo, useRef } from 'react'
import { parseCustomWidgetContent } from '../../../../shared/customWidgets/content.ts'
import { NO_ANSWERS } from '../../../../shared/customWidgets/questions.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { MentionPickerList } from '../../lib/mentions/MentionPickerList.tsx'
import { useMentionAutocomplete } from '../../lib/mentions/useMentionAutocomplete.ts'
import { caretPoint, retype } from '../../lib/services/textField.ts'
import { isUndoAround } from '../../lib/undo/untouched.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { focusFresh } from '../kit/focusFresh.ts'
import { buildFromAnswers, buildFromWords, openPane, tellError, useCustomWidgets } from './build.ts'
import { CustomWidgetHost } from './CustomWidgetHost.tsx'
import { CustomWidgetWizard } from './CustomWidgetWizard.tsx'
import styles from './custom.module.css'
import { LibraryDialog } from './LibraryDialog.tsx'

function Wish({ widget, isChange, busy }: { widget: Widget; isChange: boolean; busy: boolean }) {
  const { id } = widget
  // Not built yet, they are there again when one comes back.
  const [words, setWords] = useKeptWords(`${isChange ? 'change' : 'wish'} ${id}`, '')
  const field = useRef<HTMLTextAreaElement>(null)
  const mentions = useMentionAutocomplete(
    () => field.current?.value ?? '',
    (next, caret) => {
      const box = field.current
      if (!box) return
      retype(box, next)
      box.setSelectionRange(caret, caret)
    },
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it comes
  useEffect(() => {
    if (isChange) field.current?.focus({ preventScroll: true })
    else focusFresh(widget, field.current)
  }, [])
  const build = async () => {
    if (!words.trim() || busy) return
    const isMade = await buildFromWords(widget, words, () => setWords((begun) => begun || words))
    if (!isMade) return
    setWords('')
    if (isChange) openPane(id)
  }
  const look = () => {
    const box = field.current
    if (box) mentions.onInput(box.value, box.selectionStart === box.selectionEnd ? box.selectionStart : -1)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (isUndoAround(event.nativeEvent)) return
    // The desk leads out of the field.
    if (event.key !== 'Escape' || isChange || mentions.open) event.stopPropagation()
    if (mentions.onKeyDown(event)) return
    if (event.key === 'Escape' && isChange) openPane(id)
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void build()
  }
  const label = isChange ? 'What should be different?' : 'What should it do?'
  return (
    <div className={isChange ? styles.change : styles.wish}>
      <textarea
        ref={field}
        className="zv-field"
        rows={isChange ? 2 : 3}
        aria-label={label}
        placeholder={isChange ? label : 'A tool in one sentence: a tip splitter for our table, with the amount per person…'}
        value={words}
        disabled={busy}
        onChange={(event) => {
          setWords(event.target.value)
          look()
        }}
        onBlur={() => mentions.close()}
        onKeyDown={onKeyDown}
      />
      {mentions.open && field.current && (
        <MentionPickerList mentions={mentions} at={caretPoint(field.current, field.current.selectionStart)} />
      )}
      <div className={styles.line}>
        <Button
          small
          tone={isChange ? 'soft' : 'primary'}
          icon="auto_awesome"
          disabled={busy || !words.trim()}
          onClick={() => void build()}
        >
          {busy ? (isChange ? 'Changing…' : 'Building…') : isChange ? 'Change it' : 'Build it'}
        </Button>
        {isChange ? (
          <Button small tone="plain" onClick={() => openPane(id)}>
            Cancel
          </Button>
        ) : (
          <>
            <Button small disabled={busy} onClick={() => openPane(id, 'wizard')}>
              Answer questions
            </Button>
            <Button small tone="plain" disabled={busy} onClick={() => openPane(id, 'library')}>
              My work widgets
            </Button>
          </>
        )}
      </div>
    </div>
  )
}

export default function CustomWidget({ widget, inline }: WidgetBodyProps) {
  const { id } = widget
  const { editable } = usePresentation()
  const content = useMemo(() => parseCustomWidgetContent(widget.content), [widget.content])
  const pane = useCustomWidgets(({ panes }) => panes[id])
  const busy = useCustomWidgets((state) => state.busy[id] === true)
  const error = useCustomWidgets(({ errors }) => errors[id])
  const isBuilt = content.code !== ''
  return (
    <WidgetBodyFrame widget={widget} icon={content.icon} inline={inline} flush>
      <div className={styles.custom} aria-busy={busy}>
        {isBuilt && <CustomWidgetHost widget={widget} content={content} isCovered={pane === 'wizard' || pane === 'source'} />}
        {!isBuilt && editable && pane !== 'wizard' && <Wish widget={widget} isChange={false} busy={busy} />}
        {!isBuilt && !editable && <p className={styles.empty}>Nothing has been made here yet.</p>}
        {busy && !isBuilt && (
          <p className={styles.status} role="status">
            This takes up to a few minutes. You can go on elsewhere.
          </p>
        )}
        {error && (
          <p className={styles.error} role="alert">
            <span>{error}</span>
            <IconButton small icon="close" label="Dismiss" onClick={() => tellError(id)} />
          </p>
        )}
        {isBuilt && editable && (pane === 'describe' || busy) && <Wish widget={widget} isChange busy={busy} />}
        {pane === 'source' && isBuilt && (
          <section className={styles.source} aria-label="Source">
            <header>
              <span>Source</span>
              <IconButton small icon="close" label="Close" onClick={() => openPane(id)} />
            </header>
            <pre>{content.code}</pre>
          </section>
        )}
        {pane === 'wizard' && editable && (
          <CustomWidgetWizard
            widgetId={id}
            initial={content.answers ?? NO_ANSWERS}
            mode={isBuilt ? 'edit' : 'build'}
            onCancel={() => openPane(id)}
            onDone={(answers, forget) => {
              openPane(id)
              void buildFromAnswers(widget, answers).then((isMade) => isMade && forget())
            }}
          />
        )}
      </div>
      {pane === 'library' && editable && <LibraryDialog widget={widget} onClose={() => openPane(id)} />}
    </WidgetBodyFrame>
  )
}
