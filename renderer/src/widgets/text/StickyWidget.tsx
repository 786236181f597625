// A sticky note: coloured paper, a few words, boxes to tick.
import { type CSSProperties, useRef } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { retype, typeInto } from '../../lib/services/textField.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { useOuterFrame, usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { useTextareaInsertTarget } from '../kit/insertTargets.ts'
import { useTextDraft } from '../kit/useDraft.ts'
import { NoteBlocks } from './NoteBlocks.tsx'
import { bulletAll, hasTasks, toggleBold, toggleChecklist, toggleTaskLine } from './noteText.ts'
import { PlainText } from './PlainText.tsx'
import { RenameField } from './RenameField.tsx'
import styles from './StickyWidget.module.css'
import { ROOMY_STICKY, STICKY_COLOURS } from './stickyColours.ts'

export default function StickyWidget({ widget, inline }: WidgetBodyProps) {
  const [text, change, flush] = useTextDraft(widget)
  const { editable } = usePresentation()
  const outer = useOuterFrame()
  const field = useRef<HTMLTextAreaElement>(null)
  const insertTarget = useTextareaInsertTarget(field, () => text, change)
  const colour = widget.color ?? STICKY_COLOURS[0]
  const isList = hasTasks(text)

  /** While nobody writes in it, the whole note is meant. */
  const format = (run: (box: HTMLTextAreaElement) => void, onAll: (text: string) => string) => () =>
    field.current ? run(field.current) : change(onAll)
  const makeBold = format((box) => {
    const { selectionStart: start, selectionEnd: end, value } = box
    const words = value.slice(start, end) || 'bold'
    typeInto(box, `**${words}**`)
    box.setSelectionRange(start + 2, start + 2 + words.length)
  }, toggleBold)
  const makeBullet = format((box) => {
    const caret = box.selectionStart
    const line = box.value.lastIndexOf('\n', caret - 1) + 1
    typeInto(box, '- ', [line, line])
    box.setSelectionRange(caret + 2, caret + 2)
  }, bulletAll)
  const toggleBoxes = () => {
    const box = field.current
    if (!box) return change(toggleChecklist)
    const before = box.value.slice(0, box.selectionStart).split('\n')
    const behind = (box.value.split('\n')[before.length - 1] ?? '').length - (before.at(-1) ?? '').length
    const next = toggleChecklist(box.value)
    retype(box, next)
    // The caret stays in its line, as far from its end as it was.
    const caret = next.split('\n').slice(0, before.length).join('\n').length - behind
    box.setSelectionRange(caret, caret)
  }
  const colours = editable && (
    <fieldset className={styles.colours} aria-label="Colour" data-no-drag>
      {STICKY_COLOURS.map((hex) => (
        <button
          key={hex}
          type="button"
          aria-label={`Color ${hex}`}
          aria-pressed={hex === colour}
          style={{ '--dot': hex } as CSSProperties}
          // Whoever is writing goes on in the text.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => void useWidgetStore.getState().update(widget.id, { color: hex })}
        />
      ))}
    </fieldset>
  )
  const standsAlone = inline || !outer
  // The buttons of the frame stand in the same line.
  const hasRoom = standsAlone || widget.width >= ROOMY_STICKY
  const tools = editable && (
    <span className={styles.tools} data-no-drag>
      <Tool icon="format_bold" label="Bold (**text**)" onClick={makeBold} />
      {hasRoom && <Tool icon="format_list_bulleted" label="Bullet line" onClick={makeBullet} />}
      <Tool icon="checklist" label={isList ? 'Remove checkboxes' : 'Make a checklist'} on={isList} onClick={toggleBoxes} />
    </span>
  )
  return (
    <WidgetBodyFrame
      widget={widget}
      label="sticky"
      inline={inline}
      insertTarget={insertTarget}
      header={colours || <span />}
      aside={!inline && tools}
      className={join(styles.body, standsAlone && styles.paper)}
      style={{ '--paper': colour } as CSSProperties}
    >
      {inline && editable && (
        <div className={styles.bar}>
          {colours}
          {tools}
        </div>
      )}
      {!inline && <RenameField widget={widget} />}
      <PlainText
        widget={widget}
        text={text}
        onChange={change}
        onLeave={flush}
        field={field}
        placeholder="Write a note… **bold**, - bullet, [ ] task"
        empty="Write a note…"
      >
        <NoteBlocks text={text} lists onToggle={editable ? (line) => change((before) => toggleTaskLine(before, line)) : undefined} />
      </PlainText>
    </WidgetBodyFrame>
  )
}

function Tool({ icon, label, on, onClick }: { icon: string; label: string; on?: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      className={styles.tool}
      aria-label={label}
      aria-pressed={on}
      data-tip={label}
      // The text box keeps its caret.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      <SymbolIcon name={icon} size={16} />
    </button>
  )
}
