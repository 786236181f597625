// What the desk shows while something arrives. It covers the canvas and lets the pointer through.
import { useEffect } from 'react'
import styles from './IntakeLayer.module.css'
import { listenToPastes, useDropPreview } from './intake.ts'

export function IntakeLayer() {
  const isOver = useDropPreview((state) => state.isOver)
  const becomes = useDropPreview((state) => state.becomes)
  useEffect(listenToPastes, [])
  return (
    isOver && (
      <div className={styles.preview} data-testid="desk-drop-preview">
        {becomes && <span>{becomes}</span>}
      </div>
    )
  )
}
