// Asks for the address of a page to keep open.
import { type FormEvent, useId, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { normalizeShortcutUrl } from '../shortcuts/shortcuts.ts'
import type { PickerProps } from './Picker.tsx'

export default function PagePicker({ answer }: PickerProps) {
  const [text, setText] = useState('')
  const [error, setError] = useState('')
  const formId = useId()
  const submit = (event: FormEvent) => {
    event.preventDefault()
    const url = normalizeShortcutUrl(text)
    if (url) answer({ url })
    else setError('This is no web address. Try one such as example.org.')
  }
  const change = (typed: string) => {
    setText(typed)
    setError('')
  }
  return (
    <Dialog
      title="Pin which page?"
      z={260}
      onClose={() => answer(null)}
      actions={
        <>
          <Button onClick={() => answer(null)}>Cancel</Button>
          <Button tone="primary" type="submit" form={formId}>
            Pin
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit}>
        <TextField autoFocus label="Web address" placeholder="example.org" value={text} error={error} onChange={change} />
      </form>
    </Dialog>
  )
}
