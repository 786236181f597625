// A message box of the core.
import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { useAsked } from './asked.ts'
import styles from './native.module.css'

export default function SystemQuestion() {
  const question = useAsked((asked) => asked.question)
  if (!question) return null
  const { title, text, detail, warning, buttons, normal, cancel } = question.wanted
  const tone = (index: number) =>
    index !== normal || buttons.length === 1 ? (buttons.length === 1 ? 'primary' : 'normal') : warning ? 'danger' : 'primary'
  return (
    <Dialog
      title={title}
      z={400}
      closeOnBackdrop={false}
      onClose={() => question.answer(cancel)}
      testId="system-question"
      actions={buttons.map((label, index) => (
        <Button key={label} tone={tone(index)} autoFocus={index === normal} onClick={() => question.answer(index)}>
          {label}
        </Button>
      ))}
    >
      <p className={styles.text}>{text}</p>
      {detail && <p className={styles.detail}>{detail}</p>}
    </Dialog>
  )
}
