// A card: a title, a colour of its own and a few formatted words.
import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { isBorrowed } from '../../lib/kit/focusBack.ts'
import { join } from '../../lib/kit/join.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { focusAt } from '../../lib/services/textField.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import type { DraftForm } from '../kit/draft.ts'
import { GrowingText } from '../kit/GrowingText.tsx'
import { useTextareaInsertTarget } from '../kit/insertTargets.ts'
import { mergeFields } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import { useKeptCaret } from '../kit/useKeptCaret.ts'
import { renderCardBody } from './CardBody.tsx'
import styles from './card.module.css'
import { CARD_ACCENTS, type CardContent, readCard } from './cardText.ts'
import { RenameField } from './RenameField.tsx'

const EMOJI = '💡 ⭐ 🔥 🎯 ✅ ⚡ 📌 📎 📅 ⏰ 📝 📚 💬 📞 ✉️ 🎉 🌱 🌟 🧠 💪 🛠️ 🧪 🎨 🎵 ☕ 🍎 🏠 🚗 ✈️ 💰 🛒 ❤️'.split(' ')

const formOf = (id: string): DraftForm<CardContent> => ({
  read: readCard,
  write: (card) => JSON.stringify(card),
  merge: mergeFields,
  delay: 300,
  hasSteps: true,
  save(content, began) {
    // Lists and searches know the card by the title that stands on it.
    const { title } = readCard(content)
    const isRenamed = title !== readCard(began).title
    return useWidgetStore.getState().update(id, isRenamed ? { content, title } : { content }, { began })
  },
})

export default function CardWidget({ widget, inline }: WidgetBodyProps) {
  const [card, change, flush] = useDraft(widget, formOf(widget.id))
  const { editable, display } = usePresentation()
  const field = useRef<HTMLTextAreaElement>(null)
  const titleField = useRef<HTMLInputElement>(null)
  useKeptCaret(titleField, card.title)
  const [isWriting, setWriting] = useState(false)
  const set = (patch: Partial<CardContent>) => change((before) => ({ ...before, ...patch }))
  const insertTarget = useTextareaInsertTarget(
    field,
    () => card.body,
    (body) => set({ body }),
  )
  const pressed = useRef<{ x: number; y: number } | null>(null)
  useLayoutEffect(() => {
    const box = field.current
    if (isWriting && box && document.activeElement !== box) focusAt(box, pressed.current)
    pressed.current = null
  }, [isWriting])
  const isOpen = editable && (isWriting || !card.body.trim())

  const top = (
    <>
      <i className={join('tinted', styles.ground, card.bgFill && styles.filled)} style={{ '--tint': card.accent } as CSSProperties} />
      <Emoji icon={card.icon} disabled={!editable} onPick={(icon) => set({ icon })} />
      <input
        ref={titleField}
        className={styles.title}
        value={card.title}
        placeholder="Title"
        aria-label="Title"
        readOnly={!editable}
        onChange={(event) => set({ title: event.target.value })}
        onBlur={() => void flush()}
        onKeyDown={(event) => {
          const isNext = event.key === 'Enter' || (event.key === 'Tab' && !event.shiftKey && !card.body.trim())
          if (!isNext || event.nativeEvent.isComposing) return
          event.preventDefault()
          setWriting(true)
          field.current?.focus()
        }}
      />
    </>
  )
  const accent = editable && <Accent card={card} set={set} />
  const hasHeader = !inline && display === 'object'
  return (
    <WidgetBodyFrame widget={widget} inline={inline} insertTarget={insertTarget} header={top} aside={accent} className={styles.card}>
      {hasHeader ? (
        <RenameField widget={widget} />
      ) : (
        <div className={styles.top}>
          {top}
          {accent}
        </div>
      )}
      {isOpen ? (
        <GrowingText
          ref={field}
          className={styles.body}
          value={card.body}
          placeholder="Write something… **bold**, *italic*, paste a link"
          aria-label="Text"
          onChange={(body) => set({ body })}
          onFocus={() => setWriting(true)}
          onBlur={(event) => {
            if (document.activeElement !== field.current && !isBorrowed(event)) setWriting(false)
            void flush()
          }}
        />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: Enter in the title leads here as well
        // biome-ignore lint/a11y/useKeyWithClickEvents: the same
        <div
          className={styles.body}
          data-opens-text={editable || undefined}
          onClick={(event) => {
            if (!editable || (event.target as Element).closest('a, button') || !getSelection()?.isCollapsed) return
            // Opened by a key, it goes on at its end.
            pressed.current = event.detail ? { x: event.clientX, y: event.clientY } : null
            setWriting(true)
          }}
        >
          {renderCardBody(card.body)}
        </div>
      )}
    </WidgetBodyFrame>
  )
}

function Emoji({ icon, disabled, onPick }: { icon: string; disabled: boolean; onPick: (icon: string) => void }) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={join(styles.emoji, !icon && styles.none)}
        title="Card icon"
        aria-label="Card icon"
        aria-expanded={isOpen}
        disabled={disabled}
        hidden={disabled && !icon}
        onClick={() => setOpen(!isOpen)}
      >
        {icon || '☺'}
      </button>
      {isOpen && (
        <Popover anchor={button} label="Card icon" onClose={() => setOpen(false)}>
          <div className={styles.emojis}>
            {EMOJI.map((one) => (
              <button
                key={one}
                type="button"
                aria-pressed={one === icon}
                onClick={() => {
                  onPick(one === icon ? '' : one)
                  setOpen(false)
                }}
              >
                {one}
              </button>
            ))}
          </div>
        </Popover>
      )}
    </>
  )
}

function Accent({ card, set }: { card: CardContent; set: (patch: Partial<CardContent>) => void }) {
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.accent}
        title="Card colour"
        aria-label="Card colour"
        aria-expanded={isOpen}
        data-no-drag
        style={{ background: card.accent }}
        onClick={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <Popover anchor={button} label="Card colour" onClose={() => setOpen(false)}>
          <div className={styles.accents}>
            {CARD_ACCENTS.map((hex) => (
              <button
                key={hex}
                type="button"
                aria-label={`Accent ${hex}`}
                aria-pressed={hex === card.accent}
                style={{ background: hex }}
                onClick={() => set({ accent: hex })}
              />
            ))}
          </div>
          <button type="button" className={styles.fill} aria-pressed={card.bgFill} onClick={() => set({ bgFill: !card.bgFill })}>
            {card.bgFill && <SymbolIcon name="check" size={14} />}
            Fill background
          </button>
        </Popover>
      )}
    </>
  )
}
