// A message box of the core.
import { useEffect, useRef, useState } from 'react'
import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { useAsked } from './asked.ts'
import styles from './native.module.css'

export default function SystemQuestion() {
  const question = useAsked((asked) => asked.question)
  const [isRead, setIsRead] = useState(false)
  if (!question) return null
  const { title, text, detail, mustRead, warning, buttons, normal, cancel } = question.wanted
  const toneOf = (index: number) => {
    if (buttons.length === 1) return 'primary'
    // Where the safe answer is the usual one, the other is what the warning is about.
    const isMeant = normal === cancel ? warning && index !== cancel : index === normal
    if (!isMeant) return 'normal'
    return warning ? 'danger' : 'primary'
  }
  return (
    <Dialog
      title={title}
      z={400}
      closeOnBackdrop={false}
      onClose={() => question.answer(cancel)}
      testId="system-question"
      actions={buttons.map((label, index) => (
        <Button
          key={label}
          tone={toneOf(index)}
          autoFocus={index === normal}
          disabled={mustRead !== undefined && !isRead && index !== cancel}
          data-tip={mustRead !== undefined && !isRead && index !== cancel ? 'Read it to its end first' : undefined}
          onClick={() => question.answer(index)}
        >
          {label}
        </Button>
      ))}
    >
      <p className={styles.text}>{text}</p>
      {detail && <p className={styles.detail}>{detail}</p>}
      {mustRead !== undefined && <MustRead key={mustRead} text={mustRead} onRead={setIsRead} />}
    </Dialog>
  )
}

/** Tells once the end of the text has been on the screen. */
function MustRead({ text, onRead }: { text: string; onRead: (isRead: boolean) => void }) {
  const end = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    onRead(false)
    const watch = new IntersectionObserver(([seen]) => seen?.isIntersecting && onRead(true))
    if (end.current) watch.observe(end.current)
    return () => watch.disconnect()
  }, [onRead])
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    <pre className={styles.mustRead} tabIndex={0}>
      {text}
      <span ref={end} className={styles.end} />
    </pre>
  )
}
