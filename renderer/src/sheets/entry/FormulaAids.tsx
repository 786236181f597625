// Help while a formula is typed: the functions that a word may become, and the arguments of the one being filled in.
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { type FunctionHint, functionsFor, pickFunction, signatureAt } from '../../../../shared/sheets/entry.ts'
import { join } from '../../lib/kit/join.ts'
import { placeBeside, toStyleLength } from '../../lib/kit/place.ts'
import { layers } from '../../lib/view/overlay.ts'
import styles from './entry.module.css'
import { writeField } from './writeField.ts'

/** Keeps a box below the field, or above it where there is no room. */
function Below({ field, className, children }: { field: Element; className: string | undefined; children: React.ReactNode }) {
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const own = box.current
    if (!own) return
    const at = placeBeside(field.getBoundingClientRect(), own.getBoundingClientRect(), 'below', 4)
    own.style.translate = `${toStyleLength(at.left)}px ${toStyleLength(at.top)}px`
  })
  return createPortal(
    <div ref={box} className={className} style={{ zIndex: layers.popover }}>
      {children}
    </div>,
    document.body,
  )
}

interface FormulaFunctionMenuProps {
  field: Element
  items: readonly FunctionHint[]
  activeIndex: number
  onPick: (index: number) => void
}

export function FormulaFunctionMenu({ field, items, activeIndex, onPick }: FormulaFunctionMenuProps) {
  const list = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row is active
  useLayoutEffect(() => {
    list.current?.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
  }, [activeIndex])
  return (
    <Below field={field} className={styles.menu}>
      <div ref={list} role="listbox" aria-label="Functions">
        {items.map(({ name, hint }, index) => (
          <button
            key={name}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={index === activeIndex}
            // The field keeps the focus, or its text would be written into the cell.
            onMouseDown={(event) => {
              event.preventDefault()
              onPick(index)
            }}
          >
            <b>{name}</b>
            <span>{hint}</span>
          </button>
        ))}
      </div>
    </Below>
  )
}

export function FormulaSignatureHint({ field, hint, argIndex }: { field: Element; hint: string; argIndex: number }) {
  const [, name, args] = /^([A-Za-z0-9_]+)\((.*?)\)(.*)$/.exec(hint) ?? []
  return (
    <Below field={field} className={styles.hint}>
      {name === undefined ? (
        hint
      ) : (
        <>
          {name}(
          {(args ?? '').split(',').map((argument, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an argument is its place
            <span key={index} className={join(index === argIndex && styles.current)}>
              {index > 0 && ', '}
              {argument.trim()}
            </span>
          ))}
          )
        </>
      )}
    </Below>
  )
}

interface FormulaAidsProps {
  fieldRef: RefObject<HTMLTextAreaElement | null>
  text: string
  /** Pointing at cells needs the arrows. */
  isPointing: boolean
  onText: (text: string) => void
}

export function FormulaAids({ fieldRef, text, isPointing, onText }: FormulaAidsProps) {
  const [caret, setCaret] = useState(text.length)
  const [active, setActive] = useState(0)
  /** Escape puts the list away until something else is typed. */
  const [dismissed, setDismissed] = useState<string | null>(null)
  const field = fieldRef.current

  useEffect(() => {
    const onCaret = () => field === document.activeElement && field && setCaret(field.selectionStart)
    document.addEventListener('selectionchange', onCaret)
    return () => document.removeEventListener('selectionchange', onCaret)
  }, [field])
  // The letter just typed moves the caret before the event says so.
  const at = field === document.activeElement && field ? field.selectionStart : caret
  const items = isPointing || dismissed === text ? [] : functionsFor(text, at)
  const chosen = Math.min(active, items.length - 1)
  const signature = items.length ? undefined : signatureAt(text, at)

  const pick = (index: number) => {
    const item = items[index]
    if (!item || !field) return
    const next = pickFunction(text, field.selectionStart, item.name)
    setActive(0)
    writeField(field, next.text, next.caret)
    onText(next.text)
  }
  const latest = useRef({ items, chosen, pick, text })
  latest.current = { items, chosen, pick, text }

  useEffect(() => {
    if (!field) return
    const onKey = (event: KeyboardEvent) => {
      const now = latest.current
      if (!now.items.length || event.isComposing || event.ctrlKey || event.metaKey || event.altKey) return
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
      if (step) setActive((now.chosen + step + now.items.length) % now.items.length)
      else if (event.key === 'Tab' || event.key === 'Enter') now.pick(now.chosen)
      else if (event.key === 'Escape') setDismissed(now.text)
      else return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    // Before the field itself, which would end the edit.
    const above = field.parentElement
    above?.addEventListener('keydown', onKey, true)
    return () => above?.removeEventListener('keydown', onKey, true)
  }, [field])

  if (!field) return null
  if (items.length) return <FormulaFunctionMenu field={field} items={items} activeIndex={chosen} onPick={pick} />
  return signature ? <FormulaSignatureHint field={field} {...signature} /> : null
}
