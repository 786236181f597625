// Where a signature is drawn by hand.
import { type PointerEvent, useRef } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './Sign.module.css'

const WIDE = 520
const HIGH = 140
const LINE = 2.4

/** `onDraw` gets the picture after each stroke, and null when it was wiped. */
export function SignaturePad({ name, onDraw }: { name: string; onDraw: (picture: string | null) => void }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const stroke = useRef({ isDown: false, isDrawn: false })

  const at = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLCanvasElement>): [number, number] => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    return [((clientX - left) / width) * WIDE, ((clientY - top) / height) * HIGH]
  }
  const begin = (event: PointerEvent<HTMLCanvasElement>) => {
    const pen = event.currentTarget.getContext('2d')
    if (!pen || event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    pen.strokeStyle = getComputedStyle(event.currentTarget).color
    pen.lineWidth = LINE
    pen.lineCap = 'round'
    pen.lineJoin = 'round'
    pen.beginPath()
    pen.moveTo(...at(event))
    stroke.current.isDown = true
  }
  const draw = (event: PointerEvent<HTMLCanvasElement>) => {
    const pen = event.currentTarget.getContext('2d')
    if (!pen || !stroke.current.isDown) return
    pen.lineTo(...at(event))
    pen.stroke()
    stroke.current.isDrawn = true
  }
  const end = () => {
    if (!stroke.current.isDown) return
    stroke.current.isDown = false
    if (stroke.current.isDrawn) onDraw(canvas.current?.toDataURL('image/png') ?? null)
  }
  const clear = () => {
    canvas.current?.getContext('2d')?.clearRect(0, 0, WIDE, HIGH)
    stroke.current = { isDown: false, isDrawn: false }
    onDraw(null)
  }
  return (
    <div className={styles.pad}>
      <canvas
        ref={canvas}
        width={WIDE}
        height={HIGH}
        role="img"
        aria-label={`Draw the signature of ${name} here`}
        onPointerDown={begin}
        onPointerMove={draw}
        onPointerUp={end}
        onPointerCancel={end}
        // Where words are chosen, the browser would drag them away and break the stroke off.
        onDragStart={(event) => event.preventDefault()}
      />
      <Button small tone="plain" className={styles.clear} onClick={clear}>
        Clear
      </Button>
    </div>
  )
}
