import { type MouseEvent, type SyntheticEvent, useRef } from 'react'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { isLetter } from '../../lib/earlyKeys.ts'
import { join } from '../../lib/kit/join.ts'
import { focusWithoutScroll } from '../../lib/primaryInput.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { useTextDraft } from '../kit/useDraft.ts'
import { resultOf } from './calculate.ts'
import styles from './tools.module.css'

const POINT = regionOf().decimalComma ? ',' : '.'
const KEYS = ['C', '(', ')', '⌫', '7', '8', '9', '/', '4', '5', '6', '*', '1', '2', '3', '-', '0', POINT, '=', '+'] as const
const NAMES: Partial<Record<string, string>> = {
  C: 'Clear',
  '⌫': 'Back',
  '/': 'Divide',
  '*': 'Times',
  '-': 'Minus',
  '+': 'Plus',
  '=': 'Equals',
}
const SIGNS: Partial<Record<string, string>> = { '/': '÷', '*': '×', '-': '−' }

export default function CalculatorWidget({ widget, inline }: WidgetBodyProps) {
  const [text, setText] = useTextDraft(widget, 400)
  const { editable } = usePresentation()
  const result = text.trim() ? resultOf(text) : '0'
  /** What "=" has left, until it is changed. */
  const total = useRef<string | null>(null)
  /** A sign goes on with a total; a figure behind it is the first of the next sum. */
  const goOn = (before: string, next: string) => {
    const behind = before === total.current && next.startsWith(before) ? next.slice(before.length) : ''
    total.current = null
    return /^[\d.,(]/.test(behind) ? behind : next
  }
  const press = (key: string) =>
    setText((before) => {
      if (key === 'C') return ''
      if (key === '⌫') return before.slice(0, -1)
      if (key !== '=') return goOn(before, before + key)
      const value = resultOf(before)
      if (value === 'err') return before
      total.current = value
      return value
    })
  /** What is written in a total, or over it where it is marked, does not stand behind it. */
  const leaveTotal = ({ currentTarget: { selectionStart, value } }: SyntheticEvent<HTMLInputElement>) => {
    if (selectionStart !== value.length) total.current = null
  }
  const field = useRef<HTMLInputElement>(null)
  /** Whoever presses a figure may type the next one. */
  const keepTyping = (event: MouseEvent) => {
    event.preventDefault()
    if (field.current) focusWithoutScroll(field.current)
  }
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <div className={styles.calculator}>
        <input
          ref={field}
          type="text"
          aria-label="Expression"
          placeholder="0"
          value={text}
          readOnly={!editable}
          onChange={(event) => setText(goOn(text, event.target.value))}
          onPaste={leaveTotal}
          onKeyDown={(event) => {
            if (isLetter(event.nativeEvent) && !event.ctrlKey && !event.metaKey) leaveTotal(event)
            if (event.key !== 'Enter' && event.key !== '=') return
            event.preventDefault()
            press('=')
          }}
        />
        <output className={join(result === 'err' && styles.wrong)}>{result === 'err' ? 'error' : result}</output>
        {editable && (
          <div className={styles.keys}>
            {KEYS.map((key) => (
              <button
                key={key}
                type="button"
                aria-label={NAMES[key]}
                className={join(!/[\d.,]/.test(key) && styles.sign)}
                onMouseDown={keepTyping}
                onClick={() => press(key)}
              >
                {SIGNS[key] ?? key}
              </button>
            ))}
          </div>
        )}
      </div>
    </WidgetBodyFrame>
  )
}
