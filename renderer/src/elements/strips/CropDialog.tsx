// The part of a picture that is shown.
import { type CSSProperties, type PointerEvent, useState } from 'react'
import { heightOfCropped } from '../../../../shared/slides/paint.ts'
import type { Crop, ImageElement } from '../../../../shared/slides/types.ts'
import { HeldPicture } from '../../lib/heldPictures/HeldPicture.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { patchElement } from '../actions.ts'
import styles from './strips.module.css'
import { useElementTools } from './tools.tsx'

const MOST = { width: 560, height: 360 }
const WHOLE: Crop = { l: 0, t: 0, r: 0, b: 0 }
/** At least so much of either side stays. */
const LEAST = 0.05
const share = (value: number) => Math.round(Math.max(0, Math.min(1 - LEAST, value)) * 10_000) / 10_000

export function CropDialog({ element }: { element: ImageElement }) {
  const { host, name, closeDialog: onClose } = useElementTools()
  const { id, src, crop = WHOLE, naturalW, naturalH } = element
  const aspect = naturalW && naturalH ? naturalW / naturalH : 1.6
  const width = Math.min(MOST.width, Math.round(MOST.height * aspect))
  const height = Math.round(width / aspect)
  const [now, setNow] = useState(crop)
  const drag = (press: PointerEvent<HTMLElement>, corner: 'tl' | 'br' | 'all') => {
    if (press.button !== 0) return
    press.preventDefault()
    press.stopPropagation()
    const target = press.currentTarget
    const box = target.closest(`.${styles.crop}`)?.getBoundingClientRect()
    if (!box) return
    target.setPointerCapture(press.pointerId)
    const start = now
    const onMove = (event: globalThis.PointerEvent) => {
      const dx = (event.clientX - press.clientX) / box.width
      const dy = (event.clientY - press.clientY) / box.height
      const within = (value: number, most: number) => Math.max(0, Math.min(value, most))
      if (corner === 'tl') setNow({ ...start, l: within(start.l + dx, 1 - start.r - LEAST), t: within(start.t + dy, 1 - start.b - LEAST) })
      else if (corner === 'br')
        setNow({ ...start, r: within(start.r - dx, 1 - start.l - LEAST), b: within(start.b - dy, 1 - start.t - LEAST) })
      else {
        const x = Math.max(-start.l, Math.min(dx, start.r))
        const y = Math.max(-start.t, Math.min(dy, start.b))
        setNow({ l: start.l + x, r: start.r - x, t: start.t + y, b: start.b - y })
      }
    }
    target.addEventListener('pointermove', onMove)
    const end = () => target.removeEventListener('pointermove', onMove)
    target.addEventListener('lostpointercapture', end, { once: true })
  }
  const apply = () => {
    onClose()
    const next = { l: share(now.l), t: share(now.t), r: share(now.r), b: share(now.b) }
    patchElement(host, id, { crop: next, h: heightOfCropped(element, next) ?? element.h })
  }
  const percent = (value: number) => `${value * 100}%`
  const frame: CSSProperties = { left: percent(now.l), top: percent(now.t), right: percent(now.r), bottom: percent(now.b) }
  return (
    <Dialog
      title="Crop image"
      width={width + 48}
      testId={`${name}-crop-dialog`}
      onClose={onClose}
      actions={
        <>
          <Button tone="plain" onClick={() => setNow(WHOLE)}>
            Reset
          </Button>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" onClick={apply}>
            Apply
          </Button>
        </>
      }
    >
      <div className={styles.crop} style={{ width, height }}>
        <HeldPicture src={src} />
        <div className={styles.cropFrame} style={frame} onPointerDown={(event) => drag(event, 'all')}>
          <i onPointerDown={(event) => drag(event, 'tl')} />
          <i onPointerDown={(event) => drag(event, 'br')} />
        </div>
      </div>
    </Dialog>
  )
}
