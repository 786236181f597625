// Asks for text, a confirmation or a choice. Escape, Cancel and a press beside the dialog answer with nothing.
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { join } from '../kit/join.ts'
import { useKeptWords } from '../kit/keptWords.ts'
import { FindField, findNamed } from '../page/FindField.tsx'
import { layers } from '../view/overlay.ts'
import styles from './PromptDialog.module.css'
import { type PromptRequest, usePromptStore } from './prompts.ts'

export default function PromptDialog() {
  const req = usePromptStore((state) => state.req)
  const shown = useRef({ req, count: 0 })
  if (shown.current.req !== req) shown.current = { req, count: shown.current.count + 1 }
  return req && <Question key={shown.current.count} req={req} />
}

function Question({ req }: { req: PromptRequest }) {
  const { title, label, placeholder, multiline, choices, cancelIsDefault, alertOnly, danger } = req
  const settle = usePromptStore((state) => state.settle)
  // Words that were begun from nothing are there again next time; a name that was only to be changed stays what it was.
  const keeps = !danger && !req.confirmOnly && !choices && !req.initial
  const [text, setText, forgetText] = useKeptWords(keeps ? `prompt: ${title} ${label ?? ''}` : null, req.initial ?? '', req)
  const [sought, setSought] = useState('')
  const found = choices && findNamed(choices, sought, ({ label }) => label)
  const { begun } = req
  useLayoutEffect(() => {
    if (begun) setText(begun)
  }, [begun, setText])
  const body = useRef<HTMLDivElement>(null)
  const input = useRef<HTMLInputElement & HTMLTextAreaElement>(null)
  const cancel = useRef<HTMLButtonElement>(null)
  const hasInput = !req.confirmOnly && !alertOnly && !choices

  useLayoutEffect(() => {
    const dialog = body.current?.closest<HTMLElement>('[role=dialog]')
    if (cancelIsDefault) cancel.current?.focus()
    else if (!hasInput) (body.current?.querySelector('input') ?? dialog)?.focus()
    else {
      input.current?.focus()
      if (req.selectAll !== false) input.current?.select()
    }
  }, [cancelIsDefault, hasInput, req.selectAll])

  const confirm = () => {
    forgetText()
    settle(text)
  }
  const callOff = () => {
    forgetText()
    settle(null)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const step = choices && { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      const all = [...(body.current?.querySelectorAll<HTMLElement>('button:enabled') ?? [])]
      const at = all.indexOf(document.activeElement as HTMLElement)
      event.preventDefault()
      return all.at((at < 0 && step < 0 ? -1 : at + step) % all.length)?.focus()
    }
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.target instanceof HTMLButtonElement) return
    if (event.target === input.current && multiline && !event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    event.stopPropagation()
    if (choices) {
      const first = sought && found?.find(({ disabled }) => !disabled)
      return first ? settle(first.value) : undefined
    }
    if (cancelIsDefault) settle(null)
    else confirm()
  }
  const field = { ref: input, value: text, placeholder, 'aria-label': label ?? title, className: join('zv-field', styles.field) }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of the dialog inside it
    <div style={{ display: 'contents' }} onKeyDown={onKeyDown}>
      <Dialog
        title={title}
        width={multiline ? 520 : hasInput || choices || title.length + (label?.length ?? 0) > 90 ? 400 : 340}
        z={layers.prompt}
        onClose={() => settle(null)}
        onPressBeside={req.isName ? () => settle(text.trim() && text !== req.initial ? text : null) : undefined}
        testId="prompt-dialog"
        actions={
          <>
            {!alertOnly && (
              <Button ref={cancel} onClick={callOff}>
                {req.cancelLabel ?? 'Cancel'}
              </Button>
            )}
            {!choices && (
              <Button tone={danger ? 'danger' : 'primary'} onClick={confirm}>
                {req.confirmLabel ?? 'OK'}
              </Button>
            )}
          </>
        }
      >
        <div ref={body}>
          {label && <p className={styles.words}>{label}</p>}
          {choices && <FindField among={choices.length} label="Find in this list" value={sought} onChange={setSought} wide />}
          {choices && (
            <div className={styles.choices}>
              {found?.map((choice) => (
                <button
                  key={choice.value}
                  type="button"
                  disabled={choice.disabled}
                  className={choice.danger ? styles.danger : undefined}
                  onClick={() => settle(choice.value)}
                >
                  {choice.label}
                  {choice.hint && <small>{choice.hint}</small>}
                </button>
              ))}
            </div>
          )}
          {hasInput &&
            (multiline ? (
              <textarea rows={6} {...field} onChange={(event) => setText(event.target.value)} />
            ) : (
              <input type="text" {...field} onChange={(event) => setText(event.target.value)} />
            ))}
        </div>
      </Dialog>
    </div>
  )
}
