import { useRef, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { useTextDraft } from '../kit/useDraft.ts'
import styles from './tools.module.css'

const FIRST = '#fbbf24'

/** "rgb(251, 191, 36)", or null for what is no colour. */
export function describeHex(text: string): string | null {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text.trim())?.[1]
  return digits ? `rgb(${[0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16)).join(', ')})` : null
}

interface Dropper {
  open(): Promise<{ sRGBHex: string }>
}
const dropper = (globalThis as { EyeDropper?: new () => Dropper }).EyeDropper

export default function ColorWidget({ widget, inline }: WidgetBodyProps) {
  const [stored, setText] = useTextDraft(widget, 300)
  /** A field that was emptied stays empty until something else is typed. */
  const [emptied, setEmptied] = useState(false)
  const text = stored || (emptied ? '' : FIRST)
  const { editable } = usePresentation()
  const [copied, setCopied] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const described = describeHex(text)
  async function copy() {
    await navigator.clipboard.writeText(text)
    setCopied(true)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => setCopied(false), 1200)
  }
  const pick = () =>
    dropper &&
    new dropper().open().then(
      ({ sRGBHex }) => setText(sRGBHex),
      () => {},
    )
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <div className={styles.colour}>
        <span className={styles.swatch} style={{ background: described ?? 'transparent' }} />
        <div className={styles.line}>
          <input
            type="color"
            aria-label="Pick color"
            disabled={!editable}
            value={described ? `#${text.trim().replace('#', '')}` : FIRST}
            onChange={(event) => setText(event.target.value)}
          />
          <input
            type="text"
            className="zv-field"
            aria-label="Hex"
            readOnly={!editable}
            value={text}
            onChange={(event) => {
              setEmptied(!event.target.value)
              setText(event.target.value)
            }}
          />
        </div>
        <small>{described ?? 'invalid hex'}</small>
        <div className={styles.line}>
          <Button small icon={copied ? 'check' : 'content_copy'} disabled={!described} onClick={() => void copy()}>
            {copied ? 'copied' : 'copy hex'}
          </Button>
          {dropper && editable && (
            <Button small icon="colorize" title="Pick a color from anywhere on screen" onClick={() => void pick()}>
              pick screen
            </Button>
          )}
        </div>
      </div>
    </WidgetBodyFrame>
  )
}
